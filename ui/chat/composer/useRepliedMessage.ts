// The messages that a draft replies to or changes. The draft outlives the cache of quoted messages, which a lost link empties.
import { computed, watch, type Ref } from 'vue'
import type { Draft } from '#ui/chat/composer/useDraft.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { store } from '#ui/state/store.ts'

function useCachedMessage(id: Readonly<Ref<string>>, { place }: Draft) {
  const isCached = computed(() => store.getters['chat/isRepliedMessageCached'](id.value))
  const message = computed(() => store.getters['chat/getRepliedMessageById'](id.value))

  watch(
    () => chatSyncState.value === 'synced' && !isCached.value && id.value,
    (missing) => missing && void ChatAPI.repliedMessageFetch(missing, place.value.session_id),
    { immediate: true },
  )
  return { isCached, message }
}

/** @param onGone called when the message was deleted or can't be had */
export function useRepliedMessage(held: Draft, onGone: () => void): Readonly<Ref<Message | null>> {
  const id = computed(() => held.draft.value.replyMsgId ?? '')
  const { isCached, message } = useCachedMessage(id, held)
  watch(
    () => isCached.value && (message.value?.deleted ?? true) && id.value,
    (gone) => gone && onGone(),
    { immediate: true },
  )
  return message
}

/** Whether the message that is being edited was deleted meanwhile, as on another device. */
export function useIsEditedGone(held: Draft): Readonly<Ref<boolean>> {
  const id = computed(() => held.draft.value.editingMessage.id)
  const { message } = useCachedMessage(id, held)
  return computed(() => message.value?.deleted ?? false)
}
