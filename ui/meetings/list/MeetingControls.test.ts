// @vitest-environment happy-dom
// What happens when a colleague changes a meeting while a dialog asks the user about it.
import '#ui/testing/store.ts'
import '#ui/meetings/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import ConfirmDialog from '#ui/kit/dialogs/ConfirmDialog.vue'
import { toast } from '#ui/kit/feedback/toast.ts'
import MeetingControls from '#ui/meetings/list/MeetingControls.vue'
import type { Meeting } from '#ui/meetings/records/meeting.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit, store } from '#ui/state/store.ts'
import { mount, untilClickable } from '#ui/testing/mount.ts'

const dialog = () => document.querySelector('.base-dialog-backdrop:not([inert])')

test.each([
  ['a single meeting', {}],
  ['one of a series', { recurrence: 'RRULE:FREQ=DAILY', recurring_meeting_id: '7' }],
])('nobody deletes %s that has begun since they were asked', async (_, fields) => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  commit('SET_FIELDS', { currentUser: new Contact({ extension: '101' }) })
  const planned = { id: '7_1', number: '700', name: 'Plans', status: 0, host_extension: '101' }
  const record = { ...planned, utc_date_time: '2031-03-05 10:00:00', participants: [], ...fields }
  commit('meeting/STORE_MEETINGS', [record as unknown as Meeting])
  const { root } = mount(MeetingControls, { meeting: store.state.meeting.meetings.get('7_1') })
  mount(ConfirmDialog)
  const remove = [...root.querySelectorAll('button')].find((one) => one.textContent.trim() === 'Delete')
  await untilClickable()
  remove?.click()
  await vi.waitFor(() => expect(dialog()).not.toBeNull())
  commit('meeting/STORE_MEETINGS', [{ id: '7_1', status: 1 }])
  await nextTick()
  await nextTick()
  expect([dialog(), told.mock.calls]).toEqual([null, [['Plans has begun.']]])
  told.mockRestore()
})
