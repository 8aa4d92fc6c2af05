// A clock for lengths of time, which goes on when the system's clock is set.

/** In milliseconds since the epoch, as the system's clock had them when the page was opened. */
export const steadyNow = (): number => performance.timeOrigin + performance.now()

/** The answer tells the milliseconds since, or more: the steady clock may stand still in a sleep, and the system's is set. */
export function stopwatch(): () => number {
  const [system, steady] = [Date.now(), steadyNow()]
  return () => Math.max(Date.now() - system, steadyNow() - steady)
}
