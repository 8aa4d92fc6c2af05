// The meeting whose organizer a guest waits for. It is remembered when the page is reloaded.
import { shallowRef, watch } from 'vue'
import { hasTexts, parseJson } from '#ui/foundation/checks.ts'

const KEY = 'ongoingMeetingErrorDescription'

interface WaitedFor {
  readonly name: string
  /** A time like "2026-03-05 14:30:00", in UTC. */
  readonly utc_date_time: string
}

const saved = parseJson(sessionStorage.getItem(KEY))
export const waitedFor = shallowRef<WaitedFor | null>(hasTexts(saved, 'name', 'utc_date_time') ? saved : null)

watch(
  waitedFor,
  (meeting) =>
    meeting ? sessionStorage.setItem(KEY, JSON.stringify(meeting)) : sessionStorage.removeItem(KEY),
  { flush: 'sync' },
)
