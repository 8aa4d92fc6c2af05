// Every text of a hostile list as the name of a group and of a thread. That takes too long for a journey, which has a sample.
import assert from 'node:assert/strict'
import type { Figure } from '#bench/figure.ts'
import { Conversation } from '#e2e/messages/conversation.ts'
import {
  brokenParts,
  hostileTexts,
  prepareThread,
  rename,
  watchMischief,
} from '#e2e/messages/hostileTexts.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

/** A text as a field of one line takes it, and no longer than a thread's name may be. */
const asName = (text: string) =>
  text
    .replaceAll(/[\r\n]/g, ' ')
    .slice(0, 100)
    .replace(/\p{Surrogate}$/u, '')
    .trim()

export default async function measure(): Promise<Figure[]> {
  const names = new Set(hostileTexts.map(asName).filter(Boolean))
  assert.ok(names.size > 400, 'The list is too short')
  const stage = await Stage.open()
  try {
    prepareThread(stage)
    const { page, errors } = await stage.client('nora')
    const chat = await Conversation.open(page, 'Group 1')
    await chat.row('The only reply').locator('.bubble').click()
    await new Conversation(page, 'thread').row('The only reply').waitFor()
    const happened = watchMischief(page)
    const broken = new Set<string>()
    for (const name of names) {
      await rename(stage, page, name)
      for (const part of await brokenParts(page)) broken.add(part)
    }
    const faults = [...broken, ...happened, ...errors]
    if (faults.length > 0) console.error(faults)
    return [
      {
        name: `What runs, is fetched or breaks under ${names.size} names of a group and a thread`,
        value: faults.length,
        unit: 'times',
        atMost: 0,
      },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
