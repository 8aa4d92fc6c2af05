// Who else is typing in a chat, and the notices that the user is.
import { useTimeoutFn } from '@vueuse/core'
import { computed, watch } from 'vue'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { TYPING_TIMEOUT } from '#ui/chat/records/typingState.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'

export function useTyping(session: () => ChatSession, isEnabled: () => boolean) {
  const typingLine = computed(() => {
    const [first, ...others] = store.getters['chat/typingBySessionId'].get(session().id)?.typingUsers ?? []
    if (!first || !isEnabled()) return ''
    if (others.length > 0) return `${t('chat.n-participants-are-typing', { n: others.length + 1 })}...`
    const name = store.getters.getContactByUserId(first)?.name ?? t('presence.unknown')
    return `${t('chat.participant-is-typing', { name })}...`
  })

  /** The user has typed since the last notice: one more goes out when its time is over. */
  let isDue = false
  const period = useTimeoutFn(() => isDue && noteTyping(), TYPING_TIMEOUT, { immediate: false })

  function noteTyping(): void {
    const { id, remote } = session()
    if (
      !isEnabled() ||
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

  return { typingLine, noteTyping, cancelTyping: period.stop }
}
