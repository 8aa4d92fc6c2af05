// What an avatar shows, with or without its marks.
import type { Person } from '#ui/widgets/avatar/person.ts'

export interface AvatarProps {
  contact?: Person | null
  /** For somebody who is known from a meeting alone: its photos are for its people. */
  meetingId?: string
  /** In pixels; 32 unless `--avatar-size` says otherwise. */
  size?: number
  /** A ready picture, in place of the contact's photo. */
  url?: string
  showConferenceAvatar?: boolean
  showGroupAvatar?: boolean
  /** Somebody unknown. */
  showDefaultAvatar?: boolean
  /** A number that several people share. */
  showSharedDidAvatar?: boolean
  showThreadAvatar?: boolean
  threadAvatarId?: string
}
