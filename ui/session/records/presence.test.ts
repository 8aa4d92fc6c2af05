// What users read about somebody's presence, and how reports change it.
import '#ui/testing/store.ts'
import { afterEach, expect, test } from 'vitest'
import { BrandEdition, Branding } from '#ui/foundation/look/branding.ts'
import { dispatch, store } from '#ui/state/store.ts'
import type { PresenceRecord } from '#ui/session/presence.wire.ts'
import { Presence } from '#ui/session/records/presence.ts'

const now = new Date(2026, 4, 7, 13, 0)
const ago = (hours: number) => now.getTime() / 1000 - hours * 3600
const presence = (record: Partial<PresenceRecord>) => new Presence({ ex: '102', ...record })

const { ...branding } = Branding
afterEach(() => void Object.assign(Branding, branding))

test.each([
  [0, 'never'],
  [ago(59 / 3600), 'less than a minute ago'],
  [ago(1 / 60), '1 minute ago'],
  [ago(59 / 60), '59 minutes ago'],
  [ago(12.5), 'Today at 12:30 AM'],
  [ago(13.5), 'Yesterday at 11:30 PM'],
  [ago(48), 'on May 5'],
  [ago(400 * 24), 'a long time ago'],
])('last seen at %d: %s', (os, text) => {
  expect(presence({ os }).getPresenceInfo(now)).toBe(`Last seen: ${text}`)
  if (os) expect(presence({ ds: os }).getAwayFromDesktopInfo(now)).toContain(text)
})

test.each([
  [{ os: 1 }, 'Signed in'],
  [{ os: 1, ms: 1 }, 'Signed in on Varnok Mobile'],
  [{ os: 1, ds: 1, ws: 1 }, 'Signed in on Varnok Desktop and Web'],
  [{ os: 1, ds: 5, ms: 1, ws: 1 }, 'Signed in on Varnok Desktop, Mobile and Web'],
])('signed in: %j', (record, text) => {
  Object.assign(Branding, { APP_NAME: 'Varnok Web', APP_EDITION: BrandEdition.VARNOK })
  expect(presence(record).getPresenceInfo(now)).toBe(text)
})

test.each([
  [{}, 'Available', 4],
  [{ sc: 2, si: 2 }, 'Do not disturb', 2],
  [{ sc: 1, sm: 'On site' }, 'On site', 4],
  [{ sc: 9 }, undefined, 4],
] as const)('the status of %j', (record, message, icon) => {
  const { statusMsg, status_icon } = presence(record)
  expect([statusMsg, status_icon]).toEqual([message, icon])
})

test('reports replace what was known, and make room for newcomers', async () => {
  const record: PresenceRecord = {
    ex: '102',
    sc: 1,
    sm: 'Out',
    os: 1,
    ds: 1,
    ms: 0,
    ws: 0,
    si: 1,
    ringing: true,
  }
  await dispatch('presence/loadPresence', {
    extensions: [record],
    statuses: [{ sc: 0, sm: '' }],
    my_expiry: 9,
  })
  const known = store.state.presence.presence
  await dispatch('presence/updateExtensionPresence', { info: { ...record, sm: '', ds: 0, ringing: false } })
  await dispatch('presence/updateExtensionPresence', { info: { ...record, ex: '103' } })
  await dispatch('presence/addExtensionPresence', '103')
  await dispatch('presence/addExtensionPresence', '104')

  expect(known.getByExtension('102')).toMatchObject({ status_message: '', desktop_status: 0, ringing: false })
  expect(known.getByExtension('103')).toMatchObject({ status_message: 'Out' })
  expect(known.getByExtension('104')).toMatchObject({ status_icon: 4, online_status: 0 })
  expect(known.array).toHaveLength(1)
  await dispatch('clearState')
  expect(store.state.presence).toMatchObject({ presence: { array: [] }, statuses: [], my_expiry: 0 })
})
