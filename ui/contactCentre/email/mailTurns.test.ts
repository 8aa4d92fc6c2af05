// In which order long mails load.
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useMailTurn } from '#ui/contactCentre/email/mailTurns.ts'

const LONG_MAIL = 'Readings '.repeat(10_000)

/** Which of four mails have loaded, in this order. The first never ends, and another one leaves the view meanwhile. */
async function loadMails(fromStart: boolean): Promise<number[]> {
  const loaded: number[] = []
  const mails = [0, 1, 2, 3].map((at) => {
    const scope = effectScope()
    return { at, scope, turn: scope.run(() => useMailTurn(LONG_MAIL, fromStart)) }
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

test('long mails load one at a time, from the end that is read, without those that have left the view, and past one that hangs', async () => {
  vi.useFakeTimers()
  expect(await loadMails(false)).toEqual([3, 2, 0])
  expect(await loadMails(true)).toEqual([0, 2, 3])
})
