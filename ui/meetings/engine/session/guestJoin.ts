// Asks the meeting server's join service to let a guest in.
import { build } from '#host/brand/build.ts'
import {
  JOIN_SERVICE_PATH,
  ORGANIZER_IS_MISSING,
  type WaitingMeetingRecord,
} from '#ui/meetings/media.wire.ts'
import { withoutTowersInJson } from '#ui/foundation/texts/towers.ts'
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'

export interface JoinRefusal {
  /** Of the answer; 0 where none came. */
  status: number
  message: string
  /** While the organizer isn't there yet. */
  meeting?: WaitingMeetingRecord
}

function joinUrl(number: string, email: string): URL {
  const path = [number, email].map(encodeURIComponent).join('/')
  const url = new URL(JOIN_SERVICE_PATH + path, build.externalJoinBaseUrl || location.origin)
  url.searchParams.set('r', crypto.randomUUID())
  return url
}

/** Rejects only where the signal has ended it. */
export async function askToJoin(
  number: string,
  email: string,
  signal: AbortSignal,
): Promise<OngoingMeetingData | JoinRefusal> {
  try {
    const response = await fetch(joinUrl(number, email), { signal })
    const { status, statusText: message } = response
    const read = async (): Promise<unknown> => JSON.parse(withoutTowersInJson(await response.text()))
    if (response.ok) return (await read()) as OngoingMeetingData
    if (status !== ORGANIZER_IS_MISSING) return { status, message }
    return { status, message, meeting: (await read()) as WaitingMeetingRecord }
  } catch (error) {
    signal.throwIfAborted()
    return { status: 0, message: String(error) }
  }
}
