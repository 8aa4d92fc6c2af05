// Asks the meeting server's join service to let a guest in.
import { build } from '#host/brand/build.ts'
import {
  JOIN_SERVICE_PATH,
  ORGANIZER_IS_MISSING,
  type WaitingMeetingRecord,
} from '#ui/meetings/media.wire.ts'
import { parseJson } from '#ui/foundation/checks.ts'
import { hasForm } from '#ui/foundation/forms.ts'
import { joinedForm } from '#ui/meetings/engine/service/forms.ts'
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'

export interface JoinRefusal {
  /** The status of the server's answer; 0 where none came. */
  status: number
  message: string
  /** The meeting for which the guest has to wait, while its organizer isn't there yet. */
  meeting?: WaitingMeetingRecord
}

const unknownMeeting: WaitingMeetingRecord = { name: '', description: '', utc_date_time: '' }
const waitingForm = { maybeTexts: Object.keys(unknownMeeting) }

function joinUrl(number: string, email: string): URL {
  const path = [number, email].map(encodeURIComponent).join('/')
  const url = new URL(JOIN_SERVICE_PATH + path, build.externalJoinBaseUrl || location.origin)
  url.searchParams.set('r', crypto.randomUUID())
  return url
}

/** Returns the meeting's data or why the guest can't join. Rejects only when the signal has ended it. */
export async function askToJoin(
  number: string,
  email: string,
  signal: AbortSignal,
): Promise<OngoingMeetingData | JoinRefusal> {
  try {
    const response = await fetch(joinUrl(number, email), { signal })
    const { status, statusText: message } = response
    const body = parseJson(await response.text())
    if (response.ok && hasForm(body, joinedForm)) return body as unknown as OngoingMeetingData
    if (status === ORGANIZER_IS_MISSING)
      return { status, message, meeting: { ...unknownMeeting, ...(hasForm(body, waitingForm) && body) } }
    // A successful answer without the meeting's data counts as none.
    return { status: response.ok ? 0 : status, message }
  } catch (error) {
    signal.throwIfAborted()
    return { status: 0, message: String(error) }
  }
}
