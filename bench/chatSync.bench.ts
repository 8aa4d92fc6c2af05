// The first synchronisation of a large history in the desktop program, against storing its messages alone.
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { build, type Rolldown } from 'vite'
import type { Figure } from '#bench/figure.ts'
import { storedCounts } from '#bench/storedCounts.ts'
import { mostTaskTime, TASK_CATEGORIES } from '#bench/taskTime.ts'
import { row } from '#e2e/chat/steps.ts'
import type { Program } from '#e2e/program.ts'
import { signIn } from '#e2e/signIn.ts'
import { Stage } from '#e2e/stage.ts'
import { buildConstants } from '#scripts/buildSettings.ts'
import type * as Alone from '#ui/storage/testing/historyAlone.ts'

declare const alone: typeof Alone

const CHATS = 2000
const MESSAGES_IN_EACH = 100
const PATIENCE_MS = 600_000

/** The figure that the program's own log gives after that line. */
async function logged(program: Program, line: string, field: string): Promise<number> {
  const figure = new RegExp(`${line}.*?${field}\\W+([\\d.]+)`, 's')
  for (const began = Date.now(); Date.now() - began < PATIENCE_MS;) {
    await wait(200)
    const found = figure.exec(program.output())
    if (found) return Number(found[1])
  }
  throw new Error(`The log never said "${line}"`)
}

/** Stores the same history in a program that stays at its sign-in form, and gives the milliseconds that it took. */
async function storeAlone(stage: Stage): Promise<number> {
  const entry = join(import.meta.dirname, '../ui/storage/testing/historyAlone.ts')
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'error',
    define: { ...buildConstants, 'process.env.NODE_ENV': '"production"' },
    build: { write: false, lib: { entry, name: 'alone', formats: ['iife'] } },
  })) as Rolldown.RolldownOutput[]
  const program = await stage.program()
  await program.page.locator('#pass-input').waitFor()
  await program.page.evaluate(`${bundle?.output[0].code}; globalThis.alone = alone; undefined`)
  const history = { chats: CHATS, pattern: stage.sandbox.control.chat.sessionsOf('nora')[0]?.messages ?? [] }
  const took = await program.page.evaluate((given) => alone.storeHistory(given), history)
  assert.equal(storedCounts(program, 'alone.db').messages, CHATS * MESSAGES_IN_EACH)
  await program.stop()
  return took
}

/**
 * Synchronises with the list of chats open. The chat server is away until that shows: building the first screens is no
 * part of what is measured.
 */
async function synchronise(stage: Stage): Promise<{ took: number; tasks: number[]; trace: string }> {
  const program = await stage.program()
  const { page } = program
  const { control } = stage.sandbox
  control.chat.setConnected(false)
  await signIn(page, stage.sandbox)
  await page.locator('nav .lucide-message-square').click()
  await wait(3000)
  const tasks = await page.evaluateHandle(() => {
    const lengths: number[] = []
    new PerformanceObserver((list) =>
      lengths.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({
      type: 'longtask',
    })
    return lengths
  })
  const browser = page.context().browser()
  await browser?.startTracing(page, { categories: TASK_CATEGORIES })
  control.chat.setConnected(true)
  const took = await logged(program, 'Chat sync file processing finished', 'durationMs')
  await wait(500)
  const [lengths, trace] = [await tasks.jsonValue(), String(await browser?.stopTracing())]
  await row(page, `Group ${CHATS}`).waitFor()
  assert.deepEqual(storedCounts(program, '101.db'), { chats: CHATS, messages: CHATS * MESSAGES_IN_EACH })
  await program.stop()
  return { took, tasks: lengths, trace }
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    stage.sandbox.control.chat.startWith({ chats: CHATS, messages: MESSAGES_IN_EACH })
    const storing = await storeAlone(stage)
    const { took, tasks, trace } = await synchronise(stage)
    return [
      { name: 'first sync of 200,000 messages, against addMultiple alone', value: took / storing, atMost: 2 },
      { name: 'the same in time', value: took, unit: 'ms' },
      {
        name: 'its longest task (0: none reached 50 ms)',
        value: Math.max(0, ...tasks),
        unit: 'ms',
        atMost: 50,
      },
      { name: 'its tasks over 50 ms', value: tasks.length, unit: 'times' },
      { name: 'the most processor time of one task', value: mostTaskTime(trace), unit: 'ms' },
    ]
  } finally {
    await stage.close()
  }
}
