// Finds an entry of an open menu or list by its first letters, as the user types them.

/** Letters that follow each other within so many milliseconds are one text. */
const PAUSE = 700

const { compare } = new Intl.Collator(undefined, { usage: 'search', sensitivity: 'base' })

// Only one menu or list has the keyboard, so the page needs to remember no more than this.
let typed = ''
let typedAt = -Infinity

/**
 * The index of the next label that begins with what was typed; -1 when there is none, or when the key is no letter. A
 * space counts where a label goes on with one. The same letter again goes on to the next label with it. Accents and
 * capitals don't matter.
 */
export function findTyped(event: KeyboardEvent, labels: readonly string[], current: number): number {
  const { timeStamp } = event
  const key = event.key.toLowerCase()
  if (key.length !== 1 || event.ctrlKey || event.metaKey || event.altKey) return -1
  const text = timeStamp - typedAt < PAUSE ? typed + key : key
  if (key === ' ' && (text === key || !labels.some((label) => beginsWith(label, text)))) return -1
  typed = text
  typedAt = timeStamp
  const isOneLetter = typed === key.repeat(typed.length)
  const wanted = isOneLetter ? key : typed
  // More letters may still mean the entry that the first one has found.
  const start = isOneLetter ? current + 1 : Math.max(current, 0)
  const after = labels.findIndex((label, index) => index >= start && beginsWith(label, wanted))
  return after >= 0 ? after : labels.findIndex((label) => beginsWith(label, wanted))
}

const beginsWith = (label: string, text: string) => compare(label.slice(0, text.length), text) === 0
