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
/** Longer than the store gathers changes and writes them. */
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

const isInFile = (page: Page, id: string): Promise<boolean> =>
  page.evaluate(async (wanted) => {
    for await (const entry of (await navigator.storage.getDirectory()).values())
      if (entry.kind === 'file' && (await (await entry.getFile()).text()).includes(wanted)) return true
    return false
  }, id)

export default function measure(): Promise<Figure[]> {
  return inLargeCompany(async (stage) => {
    const { page, errors } = await stage.client('nora')
    await awaitHistory(page)
    await openChat(page, `Group ${CHATS}`)
    await sleep(2 * QUIET_MS)
    const written = await countWrites(page)
    const [tasks, sizes, ids]: [number[], number[], string[]] = [[], [], []]
    for (let at = 0; at < ARRIVALS; at++) {
      const before = await written()
      const arrive = () => {
        ids.push(stage.sandbox.control.chat.say('tomasz', `group-${CHATS}`, `News ${at}`))
        return sleep(QUIET_MS)
      }
      tasks.push(await longestTask(page, arrive))
      sizes.push((await written()) - before)
      await messages(page).getByText(`News ${at}`).waitFor()
    }
    assert.ok(await isInFile(page, ids.at(-1) ?? assert.fail()), 'The message was not written')
    assert.deepEqual(errors, [])
    return [
      { name: 'one message arrives: the longest task', value: median(tasks), unit: 'ms' },
      { name: 'one message arrives: written to the disk', value: median(sizes) / 1024, unit: 'KB' },
    ]
  }, MESSAGES)
}
