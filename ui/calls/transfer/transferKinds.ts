// The kinds of target that a call can be handed to. Each has a place in the store, which the directory fills too.
import { droppedGroup, droppedPerson } from '#ui/calls/drops.ts'
import type { PickedContact, RingGroup } from '#ui/calls/engine/callmanager/state.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { DirectorySelectionMode as Mode } from '#ui/state/values.ts'

export const TransferType = { CONTACT: 0, QUEUE: 1, AGENT: 2, RING_GROUP: 3 } as const
export type TransferType = (typeof TransferType)[keyof typeof TransferType]

interface TransferKind {
  label: MessageKey
  tip: MessageKey
  dropzoneMessage: MessageKey
  mode: Mode
  target: () => PickedContact | null
  take: (drop: DragEvent) => unknown
  clear: () => unknown
  /** Whether the target can be called now. It tells the user why not. */
  isReady?: () => boolean
}

const underItsNumber = (group: RingGroup | null) => group && { name: group.name, extension: group.number }

function isAgentReady(): boolean {
  const id = `Agent/${store.state.callmanager.transferToAgent?.number}`
  const agent = engine('contactCentre').agents.find((known) => known.id === id)
  if (!agent || agent.isOffline) toast.error(t('call.transfer-error-message'))
  else if (agent.status.busy) toast.warning(t('call.transfer-agent-busy-message'))
  else {
    if (agent.isPaused) toast.warning(t('call.transfer-warning'))
    return true
  }
  return false
}

export const transferKinds: Record<TransferType, TransferKind> = {
  [TransferType.CONTACT]: {
    label: 'call.transfer-kind-contact',
    tip: 'call.transfer-contact-tip',
    dropzoneMessage: 'dropzone.add-contact',
    mode: Mode.TRANSFER_TO_CONTACT,
    target: () => store.state.callmanager.transferToContact,
    take(drop) {
      const person = droppedPerson(drop)
      return person && dispatch('callmanager/setTransferContact', person)
    },
    clear: () => dispatch('callmanager/clearTransferContact'),
  },
  [TransferType.QUEUE]: {
    label: 'call.queue',
    tip: 'call.transfer-queue-tip',
    dropzoneMessage: 'dropzone.add-queue',
    mode: Mode.TRANSFER_TO_QUEUE,
    target: () => underItsNumber(store.state.callmanager.transferToQueue),
    take(drop) {
      const queue = droppedGroup(drop)
      return queue && dispatch('callmanager/setTransferQueue', queue)
    },
    clear: () => dispatch('callmanager/clearTransferQueue'),
  },
  [TransferType.AGENT]: {
    label: 'cc.agent',
    tip: 'call.transfer-agent-tip',
    dropzoneMessage: 'dropzone.add-agent',
    mode: Mode.TRANSFER_TO_AGENT,
    target: () => underItsNumber(store.state.callmanager.transferToAgent),
    take(drop) {
      const agent = droppedGroup(drop)
      return agent && dispatch('callmanager/setTransferAgent', agent)
    },
    clear: () => dispatch('callmanager/clearTransferAgent'),
    isReady: isAgentReady,
  },
  [TransferType.RING_GROUP]: {
    label: 'call.transfer-kind-ring-group',
    tip: 'call.transfer-ring-group-tip',
    dropzoneMessage: 'dropzone.add-ring-group',
    mode: Mode.TRANSFER_TO_RING_GROUP,
    target: () => underItsNumber(store.state.callmanager.transferToRingGroup),
    take(drop) {
      const group = droppedGroup(drop)
      return group && dispatch('callmanager/setTransferRingGroup', group)
    },
    clear: () => dispatch('callmanager/clearTransferRingGroup'),
  },
}

export function clearAllTransfers(): void {
  for (const { clear } of Object.values(transferKinds)) clear()
}

/** The kind whose target has that number. */
export const transferTypeOf = (number: string | null): TransferType | undefined =>
  Object.values(TransferType).find((type) => transferKinds[type].target()?.extension === number)
