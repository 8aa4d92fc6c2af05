// In which order long mails load.
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useMailTurn } from '#ui/contactCentre/email/mailTurns.ts'

const LONG_MAIL = 'Readings '.repeat(10_000)

/** Which of four mails have loaded, in this order. The first never ends, and another one leaves the list meanwhile. */
async function loadMails(fromStart: boolean, read?: number): Promise<number[]> {
  const loaded: number[] = []
  const mails = [0, 1, 2, 3].map((at) => {
    const scope = effectScope()
    return { at, scope, turn: scope.run(() => useMailTurn(LONG_MAIL, fromStart, ref(at === read))) }
  })
  const findNext = () => mails.find(({ at, turn }) => turn?.hasTurn.value && !loaded.includes(at))
  await nextTick()
  mails[1]?.scope.stop()
  for (let next = findNext(); next; next = findNext()) {
    loaded.push(next.at)
    if (loaded.length > 1) next.turn?.endTurn()
    await vi.advanceTimersByTimeAsync(loaded.length > 1 ? 100 : 4000)
  }
  return loaded
}

test('long mails load one at a time, from the end that is read, those in view before all others, without those that have left the list, and past one that hangs', async () => {
  vi.useFakeTimers()
  expect(await loadMails(false)).toEqual([3, 2, 0])
  expect(await loadMails(true)).toEqual([0, 2, 3])
  expect(await loadMails(false, 2)).toEqual([2, 3, 0])
})
