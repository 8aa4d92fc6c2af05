// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/meetings/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { ConnectorModule, MeetingRequestError } from '#ui/meetings/engine/service/connectorModule.ts'
import MeetingListView from '#ui/meetings/list/MeetingListView.vue'
import { SocketState } from '#ui/state/session/socket.ts'
import { commit } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

test('a list that the server has refused says why, and comes when the user tries again', async () => {
  commit('meeting/SET_FIELDS', { socketState: SocketState.AUTHORIZED })
  vi.spyOn(ConnectorModule, 'webSocketOpen', 'get').mockReturnValue(true)
  const refusal = { error_code: 500, status: 500, message: 'Too busy' }
  const request = vi.spyOn(ConnectorModule, 'request')
  request.mockRejectedValue(new MeetingRequestError('list', refusal))
  mount(MeetingListView)
  await expect.poll(() => document.body.textContent).toContain('Too busy')
  request.mockResolvedValue({ data: [] })
  const retry = [...document.querySelectorAll('button')].find((one) => one.textContent.trim() === 'Try again')
  retry?.click()
  await expect.poll(() => document.body.textContent).toContain('You have no scheduled meetings')
})
