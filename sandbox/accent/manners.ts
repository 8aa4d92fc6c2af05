// How a server brings its frames, beside their form: some twice, and some after others that it has sent since.

export interface Manners {
  /** The names of the frames that come twice. */
  twice: ReadonlySet<string>
  /** The names of the frames that come `LATE_MS` later than others. Among themselves they keep their order. */
  late: ReadonlySet<string>
  /** The actions that are answered only when they are refused. */
  unanswered: ReadonlySet<string>
}

export const LATE_MS = 80

export const manners = ({
  twice = [],
  late = [],
  unanswered = [],
}: {
  twice?: readonly string[]
  late?: readonly string[]
  unanswered?: readonly string[]
}): Manners => ({ twice: new Set(twice), late: new Set(late), unanswered: new Set(unanswered) })

/** The manners of a server that has several parts. */
export const joined = (...parts: Manners[]): Manners =>
  manners({
    twice: parts.flatMap(({ twice }) => [...twice]),
    late: parts.flatMap(({ late }) => [...late]),
    unanswered: parts.flatMap(({ unanswered }) => [...unanswered]),
  })
