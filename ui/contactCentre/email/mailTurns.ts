// Lets long mails load one after another, the one that is read first. Their frames share a process: if they loaded side
// by side, it would wait for all that the list keeps near it.
import { nextTick, onScopeDispose, ref, type Ref } from 'vue'

/** From how many characters on a mail is long. A shorter one takes no longer than its frame. */
const LONG = 50_000
/** The pause between two mails, in which the process paints the last one. */
const PAUSE_MS = 100
/** A mail that takes longer, or never tells, holds up no other. */
const LONGEST_MS = 3000

interface Turn {
  begin(): void
  isInView: Readonly<Ref<boolean>>
}

const waiting: Turn[] = []
let running: Turn | undefined

function beginNext(): void {
  if (running) return
  running = waiting.find((turn) => turn.isInView.value) ?? waiting[0]
  if (running) waiting.splice(waiting.indexOf(running), 1)
  running?.begin()
}

/**
 * Gives a mail its turn to load.
 * @param fromStart The mail's conversation is read from the beginning on. Others open at their end, and grow where the
 * reader scrolls to: there the last mail that asks comes first.
 * @param isInView Whether the mail is in view, which isn't known yet while a list opens. Later on such mails come
 * before all others.
 */
export function useMailTurn(html: string, fromStart: boolean, isInView: Readonly<Ref<boolean>>) {
  const hasTurn = ref(html.length < LONG)
  let patience: ReturnType<typeof setTimeout> | undefined

  const turn: Turn = {
    isInView,
    begin() {
      hasTurn.value = true
      patience = setTimeout(endTurn, LONGEST_MS)
    },
  }

  function endTurn(): void {
    if (waiting.includes(turn)) waiting.splice(waiting.indexOf(turn), 1)
    if (running !== turn) return
    clearTimeout(patience)
    running = undefined
    setTimeout(beginNext, PAUSE_MS)
  }

  if (!hasTurn.value) {
    if (fromStart) waiting.push(turn)
    else waiting.unshift(turn)
    // The next turn waits a moment, since the rows around this one ask at the same time.
    void nextTick(beginNext)
  }
  onScopeDispose(endTurn)
  return { hasTurn, endTurn }
}
