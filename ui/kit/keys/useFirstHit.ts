// Tells what Enter in a search field opens: the first hit, or the one that was first a moment ago, if the user can't have seen
// the new one yet.
import { watch } from 'vue'

/** How long it takes users to see a new hit and to hold back their hand. */
const BEHIND_MS = 1200

/** @param text what is searched for: once the user has changed that, another first hit is no surprise */
export function useFirstHit<Hit>(first: () => Hit | undefined, text: () => string): () => Hit | undefined {
  let former: { hit: Hit; text: string; until: number } | undefined
  const isFormerMeant = () => former?.text === text() && performance.now() < former.until
  watch([first, text], (_, [hit, searched]) => {
    if (hit !== undefined && !isFormerMeant())
      former = { hit, text: searched, until: performance.now() + BEHIND_MS }
  })
  return () => (isFormerMeant() ? former?.hit : first())
}
