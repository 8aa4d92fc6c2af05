// A clock for lengths of time, which goes on when the system's clock is set.

/** In milliseconds since the epoch, as the system's clock had them when the page was opened. */
export const steadyNow = (): number => performance.timeOrigin + performance.now()
