// What Enter in a search field opens: the first hit, or whoever was first a moment ago, since the eyes and the hand are behind.
import { watch } from 'vue'

/** So long the eyes and the hand are behind. */
const BEHIND_MS = 1200

/** @param text that the hits answer: with another one, another hit is no surprise */
export function useFirstHit<Hit>(first: () => Hit | undefined, text: () => string): () => Hit | undefined {
  let former: { hit: Hit; text: string; until: number } | undefined
  const isFormerMeant = () => former?.text === text() && performance.now() < former.until
  watch([first, text], (_, [hit, searched]) => {
    if (hit !== undefined && !isFormerMeant())
      former = { hit, text: searched, until: performance.now() + BEHIND_MS }
  })
  return () => (isFormerMeant() ? former?.hit : first())
}
