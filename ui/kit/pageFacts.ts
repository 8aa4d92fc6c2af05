// What the kit needs to know of the page it is on. It has no store, so the page's entry tells it where to look.

export interface PageFacts {
  /** The folder of the theme whose pictures show; none while the page doesn't know it yet. */
  pictureTheme: () => string | undefined
  /** The user whose choices are remembered; empty while nobody is signed in. */
  userId: () => string
}

export const pageFacts: PageFacts = { pictureTheme: () => 'light', userId: () => '' }
