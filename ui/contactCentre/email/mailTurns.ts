// Long mails load one after another, the one that is read first. Their frames share a process: side by side it would wait
// for all that the list keeps near it.
import { nextTick, onScopeDispose, ref } from 'vue'

/** In characters. A shorter one takes no longer than its frame. */
const LONG = 50_000
/** In which the process paints the last one. */
const PAUSE_MS = 100
/** One that takes longer, or never tells, holds up no other. */
const LONGEST_MS = 3000

const waiting: (() => void)[] = []
let running: (() => void) | undefined

function beginNext(): void {
  if (running) return
  running = waiting.shift()
  running?.()
}

/**
 * @param fromStart Its conversation is read from the beginning on. Others open at their end, and grow where the reader
 * scrolls to: there the last one that asks comes first.
 */
export function useMailTurn(html: string, fromStart: boolean) {
  const hasTurn = ref(html.length < LONG)
  let patience: ReturnType<typeof setTimeout> | undefined

  function begin(): void {
    hasTurn.value = true
    patience = setTimeout(endTurn, LONGEST_MS)
  }

  function endTurn(): void {
    if (waiting.includes(begin)) waiting.splice(waiting.indexOf(begin), 1)
    if (running !== begin) return
    clearTimeout(patience)
    running = undefined
    setTimeout(beginNext, PAUSE_MS)
  }

  if (!hasTurn.value) {
    if (fromStart) waiting.push(begin)
    else waiting.unshift(begin)
    // The rows around it ask in the same moment.
    void nextTick(beginNext)
  }
  onScopeDispose(endTurn)
  return { hasTurn, endTurn }
}
