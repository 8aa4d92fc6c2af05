// What a supervisor or an agent does with a conversation from the dashboard, beside what its own page offers.
import { until } from '@vueuse/core'
import { ask } from '#ui/contactCentre/engine/client/service.ts'
import { endListening } from '#ui/contactCentre/engine/events/peopleEvents.ts'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import type { QueueCall } from '#ui/contactCentre/engine/people/queue.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import { distinctNameOfCustomer } from '#ui/contactCentre/engine/tickets/namesakes.ts'
import { selectTicketById } from '#ui/contactCentre/engine/tickets/selection.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { handOver, tellOfFailedPick, whileInTheseHands } from '#ui/contactCentre/tickets/ticketActions.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { transferNative } from '#ui/session/requests/callRequests.ts'
import { useCurrentAgentStore } from '#ui/state/currentAgent.ts'
import { useDashboardStore } from '#ui/state/dashboard.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { session } from '#ui/state/session/session.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { PhoneInfoStatus } from '#ui/state/values.ts'

/** The user stays on the dashboard, and so is told of a refusal. */
export async function pickTicket({ id }: Ticket): Promise<void> {
  await ask('pick_chat', { ticket_id: id }).catch(tellOfFailedPick)
}

export async function takeOverTicket(ticket: Ticket): Promise<void> {
  const { id, queueId } = ticket
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('cc.take-over'),
    about: distinctNameOfCustomer(ticket),
    description: t('cc.are-you-sure'),
    lapsed: whileInTheseHands(id),
  })
  if (isConfirmed) await handOver(id, queueId, useCurrentAgentStore().agentId)
}

export async function superviseTicket({ id }: Ticket): Promise<void> {
  try {
    await ask('supervise_chat', { ticket_id: id })
  } catch {
    toast.error(t('cc.start-supervising-ticket-error'))
    return
  }
  await useConfirmDialog().confirm({
    title: t('cc.supervise-monitor'),
    description: t('cc.supervised-ticket-location-info'),
    confirmLabel: t('common.ok'),
    cancelButton: false,
    rememberKey: 'supervise-info',
  })
}

export function goToConversation({ id, isEmail }: Ticket): void {
  selectTicketById(id)
  void openRoute({ name: isEmail ? RouteNames.HOME_EMAIL : RouteNames.HOME_MESSAGING })
}

/** Brings a waiting call to the user's own extension. */
export async function takeCall({ id, callerId }: QueueCall): Promise<void> {
  if (useQueuesStore().calls.get(id)?.agentId !== '') return
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('call.call-parking-take-call'),
    about: readableNumber(callerId),
    description: t('cc.are-you-sure'),
    lapsed: whileInTheseHands(id),
  })
  if (!isConfirmed) return
  transferNative(id, session.currentUserExt)
  void dispatch('callmanager/stopMonitoring')
}

/** Lets the user listen to an agent's call, in which nobody hears them. */
export async function monitorCall({ id, agentId }: QueueCall): Promise<void> {
  const extension = useAgentsStore().getAgentById(agentId)?.loginExt
  if (!extension) return
  const name = store.state.contacts?.getByExtension(extension)?.name ?? ''
  const isConfirmed = await useConfirmDialog().confirm({
    title: t('cc.monitor-call'),
    description: `${t('cc.monitor-call-info')} ${name} (${extension}). ${t('cc.do-you-want-to-continue')}`,
    confirmLabel: t('common.yes'),
    confirmVariant: 'success',
    cancelLabel: t('common.no'),
    // The question ends with this call, since the agent's next one may be none of the queue's.
    lapsed: whileInTheseHands(id),
  })
  if (!isConfirmed) return
  useDashboardStore().callMonitorInfo = { callId: id, agentId, extension }
  const code = store.getters.getCorvaneConfigFieldValue('cmd_monitoring')
  emitter.emit('make-call', `*${code}${extension}`, { muted: true })
  void endWithPhone(id, extension)
}

/**
 * Ends the listening with the call. The service may be away by then, but the PBX tells when the agent's phone is at
 * rest.
 */
async function endWithPhone(callId: string, extension: string): Promise<void> {
  const isAtRest = () => store.state.contacts?.getByExtension(extension)?.hint === PhoneInfoStatus.IDLE
  const isOver = () => useDashboardStore().callMonitorInfo.callId !== callId
  // A phone that seems at rest during a call tells nothing of the call's end.
  if (isAtRest()) return
  await until(() => isAtRest() || isOver()).toBe(true)
  if (!isOver()) endListening()
}
