// The flags of work on contacts, which the whole page shares.
import { expect, test } from 'vitest'
import { reach } from '#ui/testing/endings.ts'
import { during, flagsOf, isLinking, isUnlinking } from '#ui/contacts/engine/busyFlags.ts'

test('a flag stays up until the last request has ended, and a sign-out leaves none to the next user', async () => {
  const [first, second, next] = [0, 1, 2].map(() => Promise.withResolvers<undefined>())
  const work = [first, second].map((request) => during('linking', request!.promise))
  first!.resolve(undefined)
  await work[0]
  expect(isLinking.value).toBe(true)

  reach('user')
  expect(isLinking.value).toBe(false)
  const nextWork = during('linking', next!.promise)
  second!.resolve(undefined)
  await work[1]
  expect(isLinking.value).toBe(true)
  next!.resolve(undefined)
  await nextWork
  expect(isLinking.value).toBe(false)
})

test('a conversation shows only the work on its own contact, which the whole page can see', async () => {
  const [own, other] = ['own', 'other'].map(flagsOf)
  const { promise, resolve } = Promise.withResolvers<undefined>()
  const work = during('unlinking', promise, 'own')
  const flags = () => [own!.isUnlinking.value, other!.isUnlinking.value, isUnlinking.value]
  expect(flags()).toEqual([true, false, true])
  resolve(undefined)
  await work
  expect(flags()).toEqual([false, false, false])
})
