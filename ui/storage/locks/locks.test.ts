import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { Mutex } from '#ui/storage/locks/mutex.ts'
import { ReadWriteMutex } from '#ui/storage/locks/readWriteMutex.ts'

/** Work that takes a moment and writes down when it begins and ends. */
function recorder() {
  const seen: string[] = []
  const work = (name: string) => async () => {
    seen.push(`${name} begins`)
    await wait(5)
    seen.push(`${name} ends`)
  }
  return { seen, work }
}

test('work is done one after another, also after a failure', async () => {
  const mutex = new Mutex()
  const { seen, work } = recorder()
  const failing = mutex.dispatch(() => Promise.reject(new Error('It broke')))
  expect(mutex.locked).toBe(false)
  const rest = [mutex.dispatch(work('a')), mutex.dispatch(work('b'))]
  await expect(failing).rejects.toThrow('It broke')
  await Promise.all(rest)
  expect(seen).toEqual(['a begins', 'a ends', 'b begins', 'b ends'])
  expect(mutex.locked).toBe(false)
})

test('letting go twice lets one in', async () => {
  const mutex = new Mutex()
  const unlock = await mutex.lock()
  const second = mutex.lock()
  const third = mutex.lock()
  unlock()
  unlock()
  await second
  expect(await Promise.race([third, wait(10, 'waiting')])).toBe('waiting')
})

test('readers join each other, a writer waits for all of them', async () => {
  const mutex = new ReadWriteMutex()
  const { seen, work } = recorder()
  const first = mutex.dispatchRead(work('read 1'))
  await wait(1)
  const others = [mutex.dispatchWrite(work('write')), mutex.dispatchRead(work('read 2'))]
  await Promise.all([first, ...others])
  expect(seen).toEqual([
    'read 1 begins',
    'read 2 begins',
    'read 1 ends',
    'read 2 ends',
    'write begins',
    'write ends',
  ])
})

test('readers that came while the lock was free or written have turns of their own', async () => {
  const mutex = new ReadWriteMutex()
  const { seen, work } = recorder()
  await Promise.all([
    mutex.dispatchRead(work('a')),
    mutex.dispatchRead(work('b')),
    mutex.dispatchWrite(work('c')),
  ])
  expect(seen).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'c begins', 'c ends'])
})

test('letting go of nothing is a mistake that says so', async () => {
  const mutex = new ReadWriteMutex()
  await expect(mutex.readUnlock()).rejects.toThrow('readUnlock(): No locks are acquired')
  await expect(mutex.writeUnlock()).rejects.toThrow('writeUnlock(): No locks are acquired')
})
