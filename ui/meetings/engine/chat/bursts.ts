// Groups changes that come by the hundred, since each on its own would have the page drawn anew.

const AT_ONCE = 20
const PAUSE_MS = 100

/** Does the first pieces of work at once and the others in groups, all in the order in which they came. */
export function inBursts(signal: AbortSignal): (work: () => void) => void {
  let count = 0
  let waiting: (() => void)[] = []
  function goOn(): void {
    const together = waiting
    waiting = []
    count = 0
    if (!signal.aborted) for (const work of together) work()
  }
  return (work) => {
    if (count++ === 0) setTimeout(goOn, PAUSE_MS)
    if (count > AT_ONCE) waiting.push(work)
    else work()
  }
}
