// Photos and names of people in a meeting who are in no directory: each client offers its user's on a card.
import { withoutPiledAccents } from '#ui/foundation/texts/piledAccents.ts'
import { isNamed, useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'
import { loadOwnPicture } from '#ui/meetings/engine/session/ownPicture.ts'
import { AvatarDownloader } from '#ui/state/directory/avatarDownloader.ts'
import { pinia } from '#ui/state/pinia.ts'
import type { ChatRoom } from '#ui/meetings/engine/chat/chatRoom.ts'
import { textForXml } from '#ui/meetings/engine/chat/textForXml.ts'

/** How long to wait before asking for the card of somebody who has come: by then they have published it. */
const CARD_DELAY_MS = 2000

const participants = useParticipantsStore(pinia)

/** Resolves with the photo's address, or with nothing where the user has no photo. */
async function uploadPhoto({ data, signal }: JoinedMeeting): Promise<string | undefined> {
  const photo = await loadOwnPicture().catch(() => undefined)
  if (!photo) return undefined
  const { uuid, id, avatar_url } = data
  const address = `${avatar_url}/${uuid}.${photo.type.split('/')[1]}`
  const headers = {
    Authorization: `Basic ${btoa(`${uuid}:${id}`)}`,
    'Content-Type': 'application/octet-stream',
  }
  const answer = await fetch(address, { method: 'POST', headers, body: photo, signal }).catch(() => undefined)
  return answer?.status === 200 ? address : undefined
}

/** Publishes the user's name and photo. The server keeps the card for those who come later. */
export async function publishCard({ client }: ChatRoom, meeting: JoinedMeeting): Promise<void> {
  const photo = await uploadPhoto(meeting)
  if (meeting.signal.aborted) return
  const name = { type: 'nickname', value: textForXml(meeting.displayName) } as const
  await client.publishVCard({ records: photo ? [name, { type: 'url', value: photo }] : [name] })
  client.sendPresence()
}

/** Asks for the name of somebody who has left before the user came, of whom no room tells. */
export async function fetchName(
  { client }: ChatRoom,
  { data, signal }: JoinedMeeting,
  uuid: string,
): Promise<void> {
  const isWanted = () => {
    const known = participants.getParticipantById(uuid)
    return !signal.aborted && !(known && isNamed(known))
  }
  if (!isWanted()) return
  // Without a card there is no name.
  const { records = [] } = await client
    .getVCard(`${uuid}@${data.xmpp_hostname}`)
    .catch(() => ({ records: [] }))
  const name = records.find(({ type }) => type === 'nickname')
  if (name && 'value' in name && isWanted())
    participants.addOrUpdateParticipant({ uuid, displayName: withoutPiledAccents(String(name.value)) })
}

/** Asks for the photo of somebody who has just come. */
export function fetchPhoto({ client }: ChatRoom, { data, signal }: JoinedMeeting, uuid: string): void {
  const isWanted = () => {
    const known = participants.getParticipantById(uuid)
    return !signal.aborted && known && !known.internalUser && !known.avatar
  }
  const ask = async () => {
    if (!isWanted()) return
    const { records = [] } = await client.getVCard(`${uuid}@${data.xmpp_hostname}`)
    const address = records.find(({ type }) => type === 'url')
    const url = address && 'value' in address ? String(address.value) : ''
    // Anybody can write anything on their card, and the request carries the meeting's credentials.
    if (new URL(url).origin !== URL.parse(data.avatar_url)?.origin) return
    const photo = await new AvatarDownloader().downloadMeetingChatAvatar(data.uuid, data.id, url)
    if (!isWanted()) return
    const avatar = URL.createObjectURL(photo)
    signal.addEventListener('abort', () => URL.revokeObjectURL(avatar))
    participants.addOrUpdateParticipant({ uuid, avatar })
  }
  // Without a card there is no photo.
  if (uuid !== data.uuid) setTimeout(() => void ask().catch(() => {}), CARD_DELAY_MS)
}
