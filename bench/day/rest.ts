// What all of the program's processes cost while a chat is open and nothing happens.
import assert from 'node:assert/strict'
import { setTimeout as sleep } from 'node:timers/promises'
import { CHATS } from '#bench/day/workplace.ts'
import { withEmptyWindow } from '#bench/emptyWindow.ts'
import type { Figure } from '#bench/figure.ts'
import { familyOf, memory, processorTime } from '#bench/processes.ts'
import { messages } from '#e2e/chat/steps.ts'
import type { Program } from '#e2e/program.ts'
import type { Stage } from '#e2e/stage.ts'

/** A browser that has just started has chores of its own. */
const SETTLING_MS = 15_000
const REST_MS = 60_000

async function costOf(pid: number): Promise<{ percent: number; megabytes: number }> {
  await sleep(SETTLING_MS)
  const before = processorTime(familyOf(pid))
  await sleep(REST_MS)
  const family = familyOf(pid)
  assert.ok(family.length > 3 && before > 0, "The browser's processes were not found")
  return { percent: ((processorTime(family) - before) / REST_MS) * 100, megabytes: memory(family) / 1024 }
}

/** Measures the program with the newest group open, against an empty window. */
export async function rest(stage: Stage, { page, pid }: Program): Promise<Figure[]> {
  const [ours, empty] = await withEmptyWindow((window) => Promise.all([costOf(pid), costOf(window.pid())]))
  // The program must still have its link: one that has lost it rests well, too.
  stage.sandbox.control.chat.say('tomasz', `group-${CHATS}`, 'Still there?')
  await messages(page).getByText('Still there?').waitFor()
  return [
    {
      name: "processor time at rest with a chat open, beyond an empty window's",
      value: ours.percent - empty.percent,
      unit: '% of a core',
      atMost: 0.5,
    },
    { name: "the empty window's", value: empty.percent, unit: '% of a core' },
    {
      name: "memory of all processes at rest, against an empty window's",
      value: ours.megabytes / empty.megabytes,
      atMost: 2,
    },
    { name: 'the same in size', value: ours.megabytes, unit: 'MB' },
  ]
}
