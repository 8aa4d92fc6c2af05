// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { ClipboardManager } from '#ui/foundation/system/clipboardManager.ts'
import { meeting } from '#ui/meetings/engine/meeting.store.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { optionsList } from '#ui/meetings/live/optionsList.ts'
import { addModule } from '#ui/state/store.ts'

addModule('meeting', meeting)

test('a guest passes on a link in which their own name and address are not', async () => {
  const copy = vi.spyOn(ClipboardManager, 'update').mockResolvedValue()
  history.replaceState({}, '', '/meeting/live?number=4711&email=oliver@guests.example')
  const data = { number: '4711', join_link: location.href, dids: [], utc_date_time: '2026-03-05 14:30:00' }
  useOngoingMeetingStore().$patch({ meetingData: data, isExternalJoin: true })
  const entries = optionsList().flatMap((group) => group.entries)
  for (const text of ['Copy invite link', 'Copy meeting information'])
    await entries.find((entry) => entry.text === text)?.choose()
  const link = `${location.origin}/meeting/?number=4711`
  expect(copy.mock.calls).toEqual([[link], [expect.stringContaining(`${link}\n`)]])
})
