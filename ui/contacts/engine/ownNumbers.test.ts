// The user's own numbers while the PBX has not answered yet.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import {
  abandonOwnNumbers,
  ownNumbers,
  saveOwnNumbers,
  takeNumbersAnswer,
} from '#ui/contacts/engine/ownNumbers.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

test('a change builds on the list sent last, and a lost link leaves what the PBX has taken', () => {
  const error = vi.spyOn(toast, 'error').mockReturnValue('')
  const [boat, hut] = [{ '0046701': 'Boat' }, { '0046702': 'Hut' }]
  saveOwnNumbers([...ownNumbers(), boat])
  saveOwnNumbers([...ownNumbers(), hut])
  takeNumbersAnswer(true)
  expect(ownNumbers()).toEqual([boat, hut])
  expect(error).not.toHaveBeenCalled()

  abandonOwnNumbers()
  expect(ownNumbers()).toEqual([boat])
  expect(error).toHaveBeenCalledOnce()
})
