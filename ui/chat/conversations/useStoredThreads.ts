// What the local store says about threads, kept current. Views count nothing themselves, so they can't count wrong.
import { ref, shallowRef, watch, type Ref } from 'vue'
import { ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import { onChatEvent } from '#ui/chat/engine/useChatEvents.ts'
import { nextTask } from '#ui/foundation/nextTask.ts'
import { logger } from '#ui/foundation/logger.ts'
import { store } from '#ui/state/store.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

const { CARBON_COPY, CREATED, DELETED, MESSAGE_RECEIVED, THREAD_RENAMED } = ThreadEventsInternal
const CHANGES = [
  CARBON_COPY,
  CREATED,
  DELETED,
  MESSAGE_RECEIVED,
  THREAD_RENAMED,
  'chat_messages_deleted',
] as const

/**
 * Reads rows about threads, and reads them again when something has changed. They are undefined until the first answer.
 * A read that fails leaves what was there.
 * @param subject what `read` asks about; when it changes, the former answer is gone at once
 */
export function useStoredThreads<Row>(
  read: (db: IDatabaseService) => Row[] | Promise<Row[]>,
  subject: () => unknown = () => undefined,
): Readonly<Ref<Row[] | undefined>> {
  const rows = shallowRef<Row[]>()
  const changes = ref(0)
  for (const name of CHANGES) onChatEvent(name, () => changes.value++)

  watch(subject, () => (rows.value = undefined))
  watch(
    [subject, changes, chatSyncState, () => store.state.threads.totalUnreadCount],
    async (_now, _before, onCleanup) => {
      const request = new AbortController()
      onCleanup(() => request.abort())
      // The messages of a chat that opens are read first.
      const found = await nextTask()
        .then(() => DatabaseServiceFactory.create())
        .then(read)
        .catch((error: unknown) => logger.chat.warn('Threads could not be read', { error: String(error) }))
      if (!request.signal.aborted) rows.value = found ?? rows.value ?? []
    },
    { immediate: true },
  )
  return rows
}
