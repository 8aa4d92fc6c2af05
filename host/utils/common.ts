// Small helpers of the host.

/** A profile's name as it can stand in paths; short, because paths are limited. */
export function sanitizeProfileName(name: unknown): string | undefined {
  if (typeof name !== 'string') return undefined
  return name.replace(/[^\w-]/g, '').slice(0, 50) || undefined
}

/** A trigger that runs the action once, `delay` milliseconds after it was last pulled. */
export function debounce(action: () => void, delay: number): () => void {
  let pending: NodeJS.Timeout | undefined
  return () => {
    clearTimeout(pending)
    pending = setTimeout(action, delay)
  }
}
