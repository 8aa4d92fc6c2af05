// Tells the others in a chat that the user is typing.
import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { TYPING_TIMEOUT } from '#ui/chat/records/typingState.ts'
import { store } from '#ui/state/store.ts'

export function useTyping(session: () => ChatSession, typingStatusEnabled: () => boolean) {
  /** Whether the user has typed since the last notice. Then one more goes out when the time between notices is over. */
  let isDue = false
  const period = useTimeoutFn(() => isDue && noteTyping(), TYPING_TIMEOUT, { immediate: false })

  function noteTyping(): void {
    const { id, remote } = session()
    if (
      !typingStatusEnabled() ||
      !store.state.chat.features.typingEnabled ||
      remote === store.state.currentUser.user_id
    )
      return
    isDue = period.isPending.value
    if (isDue) return
    ChatAPI.sessionSendTyping(id)
    period.start()
  }

  watch(() => session().id, period.stop)

  return { noteTyping, cancelTyping: period.stop }
}
