// The message that a draft replies to. The draft outlives the cache of quoted messages, which a lost link empties.
import { computed, watch, type Ref } from 'vue'
import type { Draft } from '#ui/chat/composer/useDraft.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { store } from '#ui/state/store.ts'

/** @param onGone called when the message was deleted or can't be had */
export function useRepliedMessage(
  { draft, place }: Draft,
  onGone: () => void,
): Readonly<Ref<Message | null>> {
  const id = computed(() => draft.value.replyMsgId ?? '')
  const isCached = computed(() => store.getters['chat/isRepliedMessageCached'](id.value))
  const message = computed(() => store.getters['chat/getRepliedMessageById'](id.value))

  watch(
    () => chatSyncState.value === 'synced' && !isCached.value && id.value,
    (missing) => missing && void ChatAPI.repliedMessageFetch(missing, place.value.session_id),
    { immediate: true },
  )
  watch(
    () => isCached.value && (message.value?.deleted ?? true) && id.value,
    (gone) => gone && onGone(),
    { immediate: true },
  )
  return message
}
