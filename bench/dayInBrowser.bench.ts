// What one arriving message costs the browser edition, whose store of 100,000 messages is one file.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { awaitHistory, CHATS, inLargeCompany } from '#bench/day/workplace.ts'
import { median, type Figure } from '#bench/figure.ts'
import { longestTask } from '#bench/longestTask.ts'
import { messages, openChat } from '#e2e/chat/steps.ts'

const MESSAGES = 100_000
const ARRIVALS = 5
/** A pause that is longer than the store takes to gather changes and to write them. */
const QUIET_MS = 3000

/** Counts what the worker that writes the file hands to the disk. */
async function countWrites(page: Page): Promise<() => Promise<number>> {
  const worker = page.workers().find((one) => one.url().includes('opfsFileWorker')) ?? assert.fail()
  const written = await worker.evaluateHandle(() => {
    const count = { bytes: 0 }
    const { prototype } = Reflect.get(globalThis, 'FileSystemSyncAccessHandle') as {
      prototype: { write: (...given: unknown[]) => number }
    }
    const { write } = prototype
    prototype.write = function (...given) {
      const bytes = write.apply(this, given)
      count.bytes += bytes
      return bytes
    }
    return count
  })
  return () => written.evaluate(({ bytes }) => bytes)
}

/** Waits until the message is in the store's file. A file that is replaced while it is read is read again. */
async function awaitInFile(page: Page, id: string): Promise<void> {
  const isThere = () =>
    page.evaluate(async (wanted) => {
      for await (const file of (await navigator.storage.getDirectory()).values())
        if (file.kind === 'file' && file.name.endsWith('.db'))
          return (await (await file.getFile()).text()).includes(wanted)
      return false
    }, id)
  for (let tries = 0; !(await isThere().catch(() => false)); tries++) {
    assert.ok(tries < 30, 'The message was not written')
    await sleep(1000)
  }
}

export default function measure(): Promise<Figure[]> {
  return inLargeCompany(async (stage) => {
    const { page, errors } = await stage.client('nora')
    await awaitHistory(page)
    await openChat(page, `Group ${CHATS}`)
    await sleep(2 * QUIET_MS)
    const written = await countWrites(page)
    const [tasks, sizes]: [number[], number[]] = [[], []]
    for (let at = 0; at < ARRIVALS; at++) {
      const before = await written()
      let id = ''
      const arrive = () => {
        id = stage.sandbox.control.chat.say('tomasz', `group-${CHATS}`, `News ${at}`)
        return sleep(QUIET_MS)
      }
      tasks.push(await longestTask(page, arrive))
      await messages(page).getByText(`News ${at}`).waitFor()
      await awaitInFile(page, id)
      await sleep(QUIET_MS)
      sizes.push((await written()) - before)
    }
    assert.deepEqual(errors, [])
    return [
      { name: 'one message arrives: the longest task', value: median(tasks), unit: 'ms' },
      { name: 'one message arrives: written to the disk', value: median(sizes) / 1024, unit: 'KB' },
    ]
  }, MESSAGES)
}
