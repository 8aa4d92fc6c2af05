/** Runs once the page has nothing else to do. Not every browser tells of idle moments. */
export function whenIdle(run: () => void): void {
  if ('requestIdleCallback' in globalThis) requestIdleCallback(run)
  else setTimeout(run)
}
