// Remembers how much of a meeting's chat the user has read, since whoever comes back gets its whole history again.
import { watch } from 'vue'
import { parseRecord } from '#ui/foundation/checks.ts'
import { useMeetingChatStore } from '#ui/meetings/engine/session/chatStore.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { pinia } from '#ui/state/pinia.ts'

const KEY = 'meeting-read-messages'
const KEPT_MS = 4 * 60 * 60 * 1000

interface ReadMark {
  count: number
  /** The time as an ISO date. */
  timestamp: string
}

/** Reads the marks of all meetings, by the user's uuid in each. */
function storedMarks(): Record<string, ReadMark> {
  const stored = parseRecord(localStorage.getItem(KEY)) as Record<string, ReadMark> | undefined
  const marks = Object.entries(stored ?? {})
  return Object.fromEntries(
    marks.filter(([, { timestamp }]) => Date.now() - Date.parse(timestamp) <= KEPT_MS),
  )
}

/** Keeps the mark up to date. What is written while the chat's panel is open counts as read. */
export function keepReadMarks(signal: AbortSignal): void {
  const chat = useMeetingChatStore(pinia)
  const ongoing = useOngoingMeetingStore(pinia)
  const uuid = ongoing.meetingData?.uuid ?? ''
  chat.readMessages = storedMarks()[uuid]?.count ?? 0
  const stop = watch(
    () => ongoing.openPanel === 'chat' && chat.messages.length,
    (count) => {
      if (count === false) return
      chat.readMessages = count
      const mark: ReadMark = { count, timestamp: new Date().toISOString() }
      localStorage.setItem(KEY, JSON.stringify({ ...storedMarks(), [uuid]: mark }))
    },
  )
  signal.addEventListener('abort', stop)
}
