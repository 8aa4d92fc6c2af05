// What an avatar shows, with or without its marks.
import type { Person } from '#ui/widgets/avatar/person.ts'

export interface AvatarProps {
  contact?: Person | null
  /** The meeting from which somebody is known who is no contact: its photos are only for those who take part. */
  meetingId?: string
  /** The avatar's size in pixels; 32 unless `--avatar-size` says otherwise. */
  size?: number
  /** A ready picture, in place of the contact's photo. */
  url?: string
  showConferenceAvatar?: boolean
  showGroupAvatar?: boolean
  /** Shows the icon of somebody unknown. */
  showDefaultAvatar?: boolean
  /** Shows the icon of a number that several people share. */
  showSharedDidAvatar?: boolean
  showThreadAvatar?: boolean
  threadAvatarId?: string
}
