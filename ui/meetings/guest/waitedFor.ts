// The meeting for whose organizer a guest waits. It outlives a reload of the page.
import { shallowRef, watch } from 'vue'
import { hasTexts, parseJson } from '#ui/foundation/checks.ts'

const KEY = 'ongoingMeetingErrorDescription'

interface WaitedFor {
  readonly name: string
  /** As "2026-03-05 14:30:00". */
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
