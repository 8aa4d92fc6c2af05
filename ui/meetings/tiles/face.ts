// What an avatar shows of somebody in a meeting. A colleague's photo is taken from the directory.
import type { MeetingParticipant } from '#ui/meetings/engine/session/participantsStore.ts'
import { store } from '#ui/state/store.ts'

export function faceOf({ extension, displayName, email, avatar, internalUser }: MeetingParticipant) {
  const colleague = internalUser ? store.state.contacts?.getByExtension(extension) : undefined
  return { contact: colleague ?? { displayName, email, extension }, url: avatar }
}
