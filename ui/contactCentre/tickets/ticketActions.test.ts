// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { ApiError, OmniSdkErrorCode, SDKError } from '#ui/contactCentre/engine/client/errors.ts'
import { ask } from '#ui/contactCentre/engine/client/service.ts'
import { ticketOf } from '#ui/contactCentre/engine/testing/fakeService.ts'
import { selectTicketById } from '#ui/contactCentre/engine/tickets/selection.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import { closeTicket, pickTicket, wasAskedFor } from '#ui/contactCentre/tickets/ticketActions.ts'
import { OmniServerError } from '#ui/contactCentre/omni.wire.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

vi.mock('#ui/contactCentre/engine/client/service.ts')

test('the customer whom an agent has taken doesn’t open in place of another whom they have gone to meanwhile', async () => {
  const tickets = useTicketsStore()
  tickets.setTickets([ticketOf('taken', { assignee: '' }), ticketOf('other', { assignee: '' })])
  const answer = Promise.withResolvers<never>()
  vi.mocked(ask).mockReturnValueOnce(answer.promise).mockRejectedValue(new Error('No messages'))
  pickTicket({ id: 'taken', kind: 'messaging' })
  selectTicketById('other')
  answer.resolve(undefined as never)
  await answer.promise
  expect(tickets.selected.messaging).toBe('other')
})

test.each<[string, Error, number]>([
  ['a colleague was quicker', new ApiError(OmniServerError.TICKET_ALREADY_ASSIGNED), 0],
  ['the service is away', new SDKError(OmniSdkErrorCode.NOT_CONNECTED), 1],
])(
  'a conversation that comes later by itself takes no focus, though the user wanted it when %s',
  async (_, error, notices) => {
    const tell = vi.spyOn(toast, 'error').mockClear().mockReturnValue('')
    vi.mocked(ask).mockRejectedValueOnce(error)
    pickTicket({ id: 'a', kind: 'messaging' })
    await new Promise((done) => setTimeout(done))
    expect(wasAskedFor({ id: 'a' })).toBe(false)
    expect(tell).toHaveBeenCalledTimes(notices)
  },
)

test('a conversation that a colleague has got while the question stood open isn’t closed for them', async () => {
  useTicketsStore().setTickets([ticketOf('a', { assignee: 'Agent/1' })])
  vi.mocked(ask).mockClear()
  const closing = closeTicket({ id: 'a' })
  useTicketsStore().getTicketById('a')!.agentId = 'Agent/2'
  useConfirmDialog().handleConfirm(false)
  await closing
  expect(ask).not.toHaveBeenCalled()
})
