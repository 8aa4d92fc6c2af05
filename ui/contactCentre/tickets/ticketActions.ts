// What an agent does with a whole conversation, from its row, from its top bar or by a key.
import { ApiError } from '#ui/contactCentre/engine/client/errors.ts'
import { ask } from '#ui/contactCentre/engine/client/service.ts'
import { dropTicket, selectTicketById } from '#ui/contactCentre/engine/tickets/selection.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import { OmniServerError } from '#ui/contactCentre/omni.wire.ts'
import { Emitter } from '#ui/foundation/emitter.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { isWriting } from '#ui/kit/keys/heldFocus.ts'
import { expectEnd } from '#ui/kit/keys/vActsOn.ts'

async function report(request: Promise<unknown>, success: MessageKey, error: MessageKey): Promise<void> {
  try {
    await request
    toast.success(t(success))
  } catch {
    toast.error(t(error))
  }
}

/** Whoever picks the conversation that is open already goes on writing in it. */
export const focusRequests = new Emitter<{ composer: [] }>()

export function openTicket({ kind, id }: Pick<Ticket, 'id' | 'kind'>): void {
  const isOpen = useTicketsStore().selected[kind] === id
  selectTicketById(id)
  if (isOpen) focusRequests.emit('composer')
}

/** The conversation that this user has asked for last: once it is theirs, they write in it. */
let askedFor = ''

/** Only the first time: when it comes again later, that is somebody else's doing. */
export function wasAskedFor({ id }: Pick<Ticket, 'id'>): boolean {
  const isAnswer = askedFor === id
  if (isAnswer) askedFor = ''
  return isAnswer
}

/** The service's event puts it among the agent's own. Where none is open, it opens for their answer. */
export function pickTicket(ticket: Pick<Ticket, 'id' | 'kind'>): void {
  const { id, kind } = ticket
  const openId = () => useTicketsStore().getSelectedTicket(kind)?.id
  const isNoneOpen = !openId()
  askedFor = id
  ask('pick_chat', { ticket_id: id }).then(
    () => {
      // The user may have gone to another customer meanwhile.
      const isStillFree = isNoneOpen && (openId() ?? id) === id
      if (isStillFree && !isWriting()) openTicket(ticket)
    },
    (error: unknown) => {
      if (askedFor === id) askedFor = ''
      // Whoever is a moment too late sees it go.
      const isTaken = error instanceof ApiError && error.code === OmniServerError.TICKET_ALREADY_ASSIGNED
      if (!isTaken) tellOfFailedTransfer(error)
    },
  )
}

export async function closeTicket({ id }: Pick<Ticket, 'id'>): Promise<void> {
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('cc.close-ticket'),
    description: t('cc.are-you-sure-you-want-to-close-this-conversation'),
    confirmLabel: t('cc.close-ticket'),
    confirmVariant: 'danger',
    confirmWidth: 150,
  })
  if (!isConfirmed) return
  expectEnd(id)
  await report(ask('close_chat', { ticket_id: id }), 'cc.close-ticket-success', 'cc.close-ticket-error')
}

export const stopSupervising = ({ id }: Pick<Ticket, 'id'>): Promise<void> =>
  report(
    ask('stop_supervise_chat', { ticket_id: id }),
    'cc.supervised-ticket-success',
    'cc.supervised-ticket-error',
  )

/** One that somebody else has closed goes out of the list. */
export function hideTicket(ticket: Ticket): void {
  expectEnd(ticket.id)
  dropTicket(ticket)
}

/** Opens the dialog for it. */
export const transferTicket = ({ id }: Pick<Ticket, 'id'>): void =>
  useTicketsStore().$patch({ transferredTicketId: id })

export function tellOfFailedTransfer(error: unknown): void {
  const reason = error instanceof ApiError ? error.message : t('cc.service-not-connected')
  toast.error([t('cc.ticket-transfer-error'), reason].flatMap((part) => (part ? `${part}.` : [])).join(' '))
}

/** To a queue, and there to an agent where one is named. */
export async function handOver(ticketId: string, queueId: string, agentId = ''): Promise<void> {
  try {
    await ask('transfer_chat', { ticket_id: ticketId, queue_id: queueId, agent_id: agentId })
    toast.success(t('cc.ticket-transfer-success'))
  } catch (error) {
    tellOfFailedTransfer(error)
  }
}
