// Fetches avatar pictures: those of contacts, and those of people who only meet the user in a meeting.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { strangersPreview } from '#ui/foundation/pictures/strangersPicture.ts'

export class AvatarDownloader {
  readonly #headers = desktopAPI?.desktopRequestHeaders

  /** Takes a contact's `avatar`. */
  download(url: string): Promise<Blob> {
    return fetchPicture(url, { 'X-Varnok-Agent': 'Varnok Web', ...this.#headers })
  }

  downloadMeetingChatAvatar(uuid: string, meetingId: string, url: string): Promise<Blob> {
    return fetchPicture(url, { Authorization: `Basic ${btoa(`${uuid}:${meetingId}`)}`, ...this.#headers })
  }
}

async function fetchPicture(url: string, headers: Record<string, string>): Promise<Blob> {
  const answer = await fetch(url, { headers }).catch((error: unknown) => {
    throw new Error(`Failed to fetch avatar! ${error instanceof Error ? error.message : String(error)}`)
  })
  if (!answer.ok) throw new Error(`Failed to fetch avatar! ${answer.status} ${answer.statusText}`)
  return strangersPreview(await answer.blob())
}
