// State that belongs to one link to the PBX.
import { currentLink } from '#ui/session/link/link.ts'

/** Gives access to a state that `make` creates anew for each link. */
export function perLink<State>(make: () => State): () => State {
  let held: { link: object | null; state: State } | undefined
  return () => {
    if (held?.link !== currentLink()) held = { link: currentLink(), state: make() }
    return held.state
  }
}
