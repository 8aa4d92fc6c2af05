// @vitest-environment happy-dom
// What the line under a colleague's name says of where they are.
import { expect, test } from 'vitest'
import { presenceLine } from '#ui/contacts/colleague/presenceLine.ts'
import type { PresenceRecord } from '#ui/session/presence.wire.ts'
import { Presence } from '#ui/session/records/presence.ts'

const AWAY_SINCE = 1_700_000_000

test.each<[Partial<PresenceRecord>, string]>([
  [{ ds: 1, ms: 1 }, 'Online on Desktop, Mobile'],
  [{ ws: 1, sm: 'At the mast' }, 'Online on Web (At the mast)'],
  [{ ds: AWAY_SINCE, sc: 1 }, 'Away from desktop (Busy)'],
  [{ ds: AWAY_SINCE, sc: 3 }, 'Online on Desktop (Away)'],
  [{ ds: AWAY_SINCE, ms: 1 }, 'Online on Desktop, Mobile (Away from desktop)'],
])('signed in with %o', (record, expected) => {
  expect(presenceLine(new Presence({ ex: '102', os: 1, ...record }), new Date())).toBe(expected)
})
