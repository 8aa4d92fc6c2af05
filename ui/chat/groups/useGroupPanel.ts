// Which panel of a group's page is open. It gives way to a synchronisation, and comes back after it.
import { computed, ref, watch } from 'vue'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import { GroupChatContext } from '#ui/chat/groups/groupChatContext.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { DirectorySelectionMode } from '#ui/state/values.ts'

const { NONE, PARTICIPANTS, ADDUSER } = GroupChatContext
const { EXISTING_SESSION } = DirectorySelectionMode

export function useGroupPanel(isActive: () => boolean) {
  const chosen = ref<GroupChatContext>(NONE)
  const context = computed(() => (chatSyncState.value === 'synced' ? chosen.value : NONE))

  /** Asking for the panel that is open closes it. */
  function updateContext(wanted: GroupChatContext): void {
    chosen.value = wanted === chosen.value ? NONE : wanted
  }
  watch(isActive, () => isActive() || (chosen.value = NONE))

  // The directory picks people for this group exactly while the panel adds them, whichever of the two begins.
  const isPicking = () => store.state.selectionMode === EXISTING_SESSION
  const pick = (isOn: boolean) =>
    isOn === isPicking() ||
    dispatch('setSelectionMode', isOn ? EXISTING_SESSION : DirectorySelectionMode.NONE)
  watch(() => chosen.value === ADDUSER, pick)
  watch(isPicking, (isOn) => {
    if (isOn) chosen.value = ADDUSER
    else if (chosen.value === ADDUSER) chosen.value = PARTICIPANTS
  })

  return { context, updateContext, stopPicking: () => void pick(false) }
}
