// The messages that an open conversation shows: read once, then kept up with what the engine tells.
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { SMSEventsInternal, type SmsApiEvents } from '#ui/sms/engine/emitter.ts'
import { isAwaited } from '#ui/sms/engine/requests.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'
import { oldestFirst, type SMSConversation, type SMSMessage } from '#ui/sms/records/sms.ts'
import { SMSActions, SMSEvents } from '#ui/sms/sms.wire.ts'
import { commit, store } from '#ui/state/store.ts'

/** How many of the stored messages the list gets at a time: its work grows with its rows, seen or not. */
const PORTION = 100

function on<Name extends keyof SmsApiEvents>(
  name: Name,
  listener: (...payload: SmsApiEvents[Name]) => unknown,
) {
  onScopeDispose(SmsAPI.emitter.on(name, listener))
}

/** Lists the messages of one conversation. It never changes to another one, so nothing that comes late can land there. */
export function useSmsMessages(conversation: SMSConversation, onSubmitted: () => unknown) {
  const { id } = conversation
  /** All messages that were read, the oldest first. */
  const messages = shallowRef<SMSMessage[]>([])
  /** How many of the oldest messages aren't listed until the reader comes near them. */
  const heldBack = ref(0)
  const isLoaded = ref(false)
  const hasOlder = ref(false)
  const isLoadingOlder = ref(false)
  /** The message before which the new ones begin. */
  const firstUnreadUid = ref<string>()
  /** The oldest message that was read, from which the next page goes back. It may be a deleted one. */
  let oldestRead: SMSMessage | undefined

  /** Puts messages before those that are listed, and gives how many rows that adds. */
  function prepend(read: SMSMessage[]): number {
    const { length } = messages.value
    const uids = new Set(length > 0 ? read.map(({ uid }) => uid) : [])
    messages.value = [
      ...read.filter(({ deleted }) => !deleted),
      ...messages.value.filter(({ uid }) => !uids.has(uid)),
    ]
    oldestRead = read[0] ?? oldestRead
    return messages.value.length - length
  }

  async function readStored(): Promise<void> {
    const added = prepend(await SmsAPI.getSessionMessages(id))
    if (!isLoaded.value) heldBack.value = Math.max(0, added - PORTION)
    if (conversation.unread > 0)
      firstUnreadUid.value ??= messages.value
        .filter(({ inbound }) => inbound)
        .slice(-conversation.unread)[0]?.uid
    hasOlder.value = oldestRead !== undefined
    isLoaded.value = true
    if (messages.value.length === 0) fetchOlder()
  }

  function fetchOlder(): void {
    if (heldBack.value > 0) heldBack.value = Math.max(0, heldBack.value - PORTION)
    else if (oldestRead && !isLoadingOlder.value) {
      isLoadingOlder.value = true
      SmsAPI.fetchMoreMessages(id, oldestRead)
    }
  }

  on(SMSEventsInternal.FETCH_MORE_MESSAGES_IN_SESSION, (page, sessionId) => {
    if (sessionId !== id) return
    const older = page.filter(({ timestamp }) => oldestRead && timestamp < oldestRead.timestamp).reverse()
    isLoadingOlder.value = false
    if (older.length === 0) hasOlder.value = !store.state.sms.sessionsFullySynced.has(id)
    // A page of deleted messages adds no row, so the list wouldn't ask for more by itself.
    else if (prepend(older) === 0) fetchOlder()
  })
  on(SMSEventsInternal.MESSAGES_FULLY_SYNCED, (sessionId) => {
    if (sessionId === id) hasOlder.value = isLoadingOlder.value = false
  })
  for (const name of [SMSEventsInternal.MESSAGES_FETCHED, SMSEventsInternal.MESSAGES_UPDATED])
    on(name, (sessionId) => sessionId === id && readStored())

  function append(message: SMSMessage): boolean {
    const isNew = message.session_id === id && !messages.value.some(({ uid }) => uid === message.uid)
    if (isNew) messages.value = [...messages.value, message]
    return isNew
  }

  on(SMSEvents.MESSAGE_SENT, (message) => {
    if (message.session_id !== id) return
    const others = messages.value.filter(({ uid }) => uid !== message.uid)
    messages.value = [...others, message].sort(oldestFirst)
  })
  on(SMSEvents.MESSAGE_RECEIVED, (message) => {
    if (append(message) && isLoaded.value) firstUnreadUid.value ??= message.uid
  })
  on(SMSEventsInternal.MESSAGE_SUBMITTED, (message) => {
    if (!append(message)) return
    firstUnreadUid.value = undefined
    onSubmitted()
  })
  on(SMSEvents.MESSAGES_DELETED, ({ uid, session_id }) => {
    const at = session_id === id ? messages.value.findLastIndex((message) => message.uid === uid) : -1
    if (at < 0) return
    messages.value = messages.value.toSpliced(at, 1)
    // The list keeps its first row. If the deleted message was the last one that was listed, an older one takes its
    // place.
    if (at < heldBack.value || heldBack.value === messages.value.length)
      heldBack.value = Math.max(0, heldBack.value - 1)
  })
  on(SMSEvents.MESSAGE_STATUS_CHANGED, (uid, status) => {
    const at = messages.value.findLastIndex((message) => message.uid === uid)
    const message = messages.value[at]
    if (message) messages.value = messages.value.with(at, { ...message, status })
  })

  const isListed = computed(() => messages.value.length > 0)
  const isSyncing = computed(() => store.state.sms.sessionsSyncing.has(id))
  const isLoading = computed(() => !isLoaded.value || (!isListed.value && isSyncing.value))
  /** Whether the list is empty because nothing could be fetched. */
  const hasFailed = computed(
    () => !isLoading.value && !isListed.value && !store.state.sms.sessionsSynced.has(id),
  )

  // An empty conversation has no messages to fetch. Until the list of conversations is up to date, it may only seem
  // empty.
  if (!conversation.last_message && !isAwaited(SMSActions.SYNC_CONVERSATIONS))
    commit('sms/ADD_TO_SYNCED_SESSIONS', id)
  if (store.state.sms.sessionsSynced.has(id)) void readStored()
  else SmsAPI.syncMessages(id)

  const listed = computed(() => messages.value.slice(heldBack.value))
  return {
    messages: listed,
    isLoaded,
    isLoading,
    hasFailed,
    retry: () => SmsAPI.syncMessages(id),
    hasOlder,
    isLoadingOlder,
    firstUnreadUid,
    fetchOlder,
  }
}
