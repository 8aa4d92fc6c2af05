// The pictures that can stand behind the user: those of the program, and one of the user's own.
import { MeetingVirtualBackground } from '#ui/meetings/engine/session/ownSideStore.ts'

/** The key of the user's own picture in the page storage, where it is a data address. */
export const OWN_PICTURE = 'custom-video-background-image'

/** The program's pictures. Each has its file in `public/`. */
export const ourPictures = ['city', 'beach', 'mountain', 'palm', 'moon', 'winter'] as const

/** @param effect `custom`, or the name of one of the program's pictures */
export const addressOfPicture = (effect: string): string =>
  effect === MeetingVirtualBackground.CUSTOM
    ? (localStorage.getItem(OWN_PICTURE) ?? '')
    : `/backgrounds/${effect}.webp`
