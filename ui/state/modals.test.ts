// What stays in the dialogs' data, and which threads a dialog lists.
import '#ui/testing/page.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { ChatSession } from '#ui/chat/records/chatSession.ts'
import { CallerIdType } from '#ui/foundation/values/callerId.ts'
import { ThreadListModalData, useModalsStore } from '#ui/state/modals.ts'
import '#ui/state/pinia.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

const modals = useModalsStore()
beforeEach(() => modals.$reset())

test('the end of a session leaves no dialog and nothing of the user', () => {
  const untouched = JSON.stringify(modals.$state)
  modals.updateSelectedCallerId('4711', CallerIdType.PROJECT_CODE)
  modals.updateSmsDestinationNumberModalData('+3851555')
  modals.updateThreadListModalData(new ThreadListModalData(null, true))
  modals.setShowTakeCallDialog(true)
  modals.$reset()
  expect(JSON.stringify(modals.$state)).toBe(untouched)
})

test('why the release notes are open is known until they close', () => {
  modals.updateReleaseNotesModalState({ isOpen: true, source: 'forced' })
  modals.updateReleaseNotesModalState(true)
  expect(modals.updateReleaseNotesModalSource).toBe('forced')
  modals.updateReleaseNotesModalState(false)
  expect(modals.updateReleaseNotesModalSource).toBeNull()
  modals.updateReleaseNotesModalState({ source: 'manual' })
  expect(modals.updateReleaseNotesModalOpen).toBe(false)
})

test('an open list shows the threads of its chat, or all', async () => {
  const database = { getAll: vi.fn(), getMultipleBySessionId: vi.fn() }
  const get = vi.spyOn(DatabaseServiceFactory, 'get').mockReturnValue(database as never)
  const kept = modals.threadListModalData
  expect(await kept.getThreads()).toEqual([])
  expect(get).not.toHaveBeenCalled()

  modals.updateThreadListModalData(new ThreadListModalData(new ChatSession({ id: 's1' }), true))
  expect(modals.threadListModalData).toBe(kept)
  await kept.getThreads()
  modals.updateThreadListModalData(new ThreadListModalData(null, true))
  await kept.getThreads()
  expect(database.getMultipleBySessionId.mock.calls).toEqual([['s1']])
  expect(database.getAll).toHaveBeenCalledOnce()
})
