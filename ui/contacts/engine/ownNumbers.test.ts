// The user's own numbers while the PBX has not answered yet.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { ownNumbers, saveOwnNumbers, takeNumbersAnswer } from '#ui/contacts/engine/ownNumbers.ts'
import { stepsAtEnd } from '#ui/foundation/endings.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import type { DescribedNumber } from '#ui/session/directory.wire.ts'
import { fakeProxy } from '#ui/session/testing/fakeProxy.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit } from '#ui/state/store.ts'

const [boat, hut] = [{ '0046701': 'Boat' }, { '0046702': 'Hut' }]
const error = vi.spyOn(toast, 'error').mockReturnValue('')

const sentIds = () => fakeProxy.heard().map(({ actionid }) => actionid)

function tell(...mobile_phones: DescribedNumber[]) {
  commit('SET_CURRENT_USER', new Contact({ user_id: 'nora', mobile_phones }))
  return nextTick()
}

test('a change builds on the list sent last, and the directory says what a PBX without answers has taken', async () => {
  await fakeProxy.connect()
  await tell()
  saveOwnNumbers([...ownNumbers(), boat])
  saveOwnNumbers([...ownNumbers(), hut])
  takeNumbersAnswer(sentIds()[0], true)
  expect(ownNumbers()).toEqual([boat, hut])
  await tell(boat)
  expect(ownNumbers()).toEqual([boat, hut])
  await tell(boat, hut)
  await tell(boat)
  expect(ownNumbers()).toEqual([boat])
})

test('a refusal takes back what was refused, not an earlier change that no answer confirmed', async () => {
  await fakeProxy.connect()
  await tell()
  error.mockClear()
  saveOwnNumbers([boat])
  saveOwnNumbers([boat, hut])
  takeNumbersAnswer(sentIds()[1], false)
  expect(ownNumbers()).toEqual([boat])
  expect(error).toHaveBeenCalledOnce()
})

test.each([
  ['has taken it', [boat, hut], 0],
  ['has not', [boat], 1],
])(
  'whether a change is saved whose answer was lost, the next link tells: the PBX %s',
  async (_, told, failures) => {
    await fakeProxy.connect()
    await tell(boat)
    error.mockClear()
    saveOwnNumbers([boat, hut])
    for (const end of stepsAtEnd('link')) end()
    commit('SET_CURRENT_USER', new Contact({}))
    await nextTick()
    expect(error).not.toHaveBeenCalled()
    await tell(...told)
    expect(ownNumbers()).toEqual(told)
    expect(error).toHaveBeenCalledTimes(failures)
  },
)
