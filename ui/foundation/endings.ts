// Knows what to clear when the link to the PBX ends, and what when the user goes. Each module that keeps something adds its own
// step here, and the end of a session runs them all.

/**
 * With the 'link' ends what the server gave and gives again. With the 'user' ends what the user has made: texts, choices,
 * filters, waits, requests over HTTP. That is at a sign-out, or when somebody else signs in.
 */
export type End = 'link' | 'user'

const endings: Record<End, (() => unknown)[]> = { link: [], user: [] }

/** Adds a step that clears what an engine or another module keeps outside the stores. */
export function onEnd(end: End, step: () => unknown): void {
  endings[end].push(step)
}

/** The steps that were added last run first: so an engine still finds the store that it builds on. */
export const stepsAtEnd = (end: End): readonly (() => unknown)[] => endings[end].toReversed()

/** 'never' is for what belongs to the computer or to the program. */
type Lasting = End | 'never'

/** When a store's state ends: one word for all of it, or `rest` and the fields that differ. */
export type Ends<State> = Lasting | ({ rest: Lasting } & { [Field in keyof State]?: Lasting })

/** Sets the fields of a store's state that end now back to what they were at the start. */
export function takeBack<State extends object>(
  state: State,
  { ends, start }: { ends: Ends<State>; start: State },
  end: End,
): void {
  for (const field of Object.keys(start) as (keyof State)[])
    if ((typeof ends === 'string' ? ends : (ends[field] ?? ends.rest)) === end) state[field] = start[field]
}
