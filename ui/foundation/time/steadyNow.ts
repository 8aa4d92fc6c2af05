// A clock for lengths of time, which goes on when the system's clock is set.

/** In milliseconds since the epoch, as the system's clock had them when the page was opened. */
export const steadyNow = (): number => performance.timeOrigin + performance.now()

/**
 * The returned function gives the milliseconds since this call: the more of both clocks, since the steady one may stand still
 * while the computer sleeps, and the system's may be set back.
 */
export function stopwatch(): () => number {
  const [system, steady] = [Date.now(), steadyNow()]
  return () => Math.max(Date.now() - system, steadyNow() - steady)
}
