// The first synchronisation of a large history in the desktop program, against storing its messages alone.
import assert from 'node:assert/strict'
import { globSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import type { Figure } from '#bench/figure.ts'
import type { Program } from '#e2e/program.ts'
import { signIn } from '#e2e/signIn.ts'
import { Stage } from '#e2e/stage.ts'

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

function storedCounts({ home }: Program): unknown {
  const [file = ''] = globSync('.config/**/*101.db', { cwd: home })
  const db = new DatabaseSync(join(home, file), { readOnly: true })
  const counts = db
    .prepare('SELECT (SELECT count(*) FROM sessions) AS chats, count(*) AS messages FROM messages')
    .get()
  db.close()
  return { ...counts }
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    stage.sandbox.control.chat.startWith({ chats: CHATS, messages: MESSAGES_IN_EACH })
    const program = await stage.program()
    const { page } = program
    await page.locator('#pass-input').waitFor()
    // From the file's arrival on: before that the page builds its first screen, with or without chats.
    const longest = await page.evaluateHandle(() => {
      const tasks: PerformanceEntry[] = []
      let arrived = Infinity
      new PerformanceObserver((list) => tasks.push(...list.getEntries())).observe({ type: 'longtask' })
      new PerformanceObserver((list) => {
        for (const { name, startTime, duration } of list.getEntries())
          if (name.includes('/fss/file')) arrived = Math.min(arrived, startTime + duration)
      }).observe({ type: 'resource' })
      return () => ({
        arrived,
        lengths: tasks
          .filter((task) => task.startTime + task.duration > arrived)
          .map(({ duration }) => duration),
      })
    })
    await signIn(page, stage.sandbox)
    const whole = await logged(program, 'Chat sync file processing finished', 'durationMs')
    const storing = await logged(program, 'bulk insert finished', 'totalMs')
    await wait(500)
    const { arrived, lengths } = await longest.evaluate((tell) => tell())
    assert.ok(Number.isFinite(arrived), 'The file was never seen to arrive')
    assert.deepEqual(storedCounts(program), { chats: CHATS, messages: CHATS * MESSAGES_IN_EACH })
    return [
      { name: 'first sync of 200,000 messages, against its addMultiple', value: whole / storing, atMost: 2 },
      { name: 'the same in time', value: whole, unit: 'ms' },
      {
        name: 'its longest task (0: none reached 50 ms)',
        value: Math.max(0, ...lengths),
        unit: 'ms',
        atMost: 50,
      },
      {
        name: 'its tasks over 50 ms together',
        value: lengths.reduce((sum, length) => sum + length, 0),
        unit: 'ms',
      },
    ]
  } finally {
    await stage.close()
  }
}
