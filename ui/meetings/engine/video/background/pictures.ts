// The pictures that can stand behind the user: ours, and one of their own.
import { MeetingVirtualBackground } from '#ui/meetings/engine/session/ownSideStore.ts'

/** In the page storage, as a data address. */
export const OWN_PICTURE = 'custom-video-background-image'

/** Each has its file in `public/`. */
export const ourPictures = ['city', 'beach', 'mountain', 'palm', 'moon', 'winter'] as const

/** @param effect `custom`, or the name of one of our pictures */
export const addressOfPicture = (effect: string): string =>
  effect === MeetingVirtualBackground.CUSTOM
    ? (localStorage.getItem(OWN_PICTURE) ?? '')
    : `/backgrounds/${effect}.webp`
