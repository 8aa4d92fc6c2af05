// The three complaints about chat programs: a list that jumps, a composer that lags, and work while nothing happens.
import assert from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import { percentile95, type Figure } from '#bench/figure.ts'
import { mostTaskTime, TASK_CATEGORIES } from '#bench/taskTime.ts'
import { Conversation, demoFile } from '#e2e/messages/conversation.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { userIdOf } from '#sandbox/company/company.ts'

const GROUP = 'group-1'
/** No row is a multiple of this high, so a jump can't pass for a turn of the wheel. */
const WHEEL_PX = 97

async function withChat(
  messages: number,
  measure: (chat: Conversation, stage: Stage) => Promise<Figure[]>,
  prepare?: (stage: Stage) => void,
): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    stage.sandbox.control.chat.startWith({ chats: 1, messages })
    prepare?.(stage)
    const chat = await Conversation.open((await stage.client('nora')).page, 'Group 1')
    await chat.list.locator('article').first().waitFor()
    return await measure(chat, stage)
  } finally {
    await stage.close()
  }
}

/** How far the row in the middle of the view has moved, and how far the last row is from the bottom, in every frame. */
const watchFrames = (list: Locator) =>
  list.evaluateHandle((box) => {
    const frames: { moved: number; belowView: number }[] = []
    let read: { row: Element; top: number } | undefined
    // The observer that is made last is called last before the paint, after the list's own corrections.
    const probe = document.body.appendChild(document.createElement('div'))
    probe.style.cssText = 'position: fixed; height: 1px'
    new ResizeObserver(() => {
      const view = box.getBoundingClientRect()
      const moved = read ? read.row.getBoundingClientRect().top - read.top : 0
      const bubbles = [...box.querySelectorAll('.bubble')]
      frames.push({
        moved,
        belowView: (bubbles.at(-1)?.getBoundingClientRect().bottom ?? Infinity) - view.bottom,
      })
      const row = bubbles.find((bubble) => bubble.getBoundingClientRect().top > view.top + 60)
      read = row && { row, top: row.getBoundingClientRect().top }
    }).observe(probe)
    const next = () => {
      probe.style.width = probe.style.width === '1px' ? '2px' : '1px'
      requestAnimationFrame(next)
    }
    next()
    return frames
  })

/** 500 messages of many heights, all read. Every twelfth is a picture, and half of those don't tell their size. */
function writeHistory({ sandbox }: Stage): void {
  const { chat: server } = sandbox.control
  for (let at = 0; at < 500; at++) {
    const photo = {
      id: 'photo',
      name: 'mast.jpg',
      size: 1,
      type: 'image',
      thumbnail: `late-${at}`,
      thumb_dim: at % 24 === 5 ? null : '300x480',
    }
    if (at % 12 === 5)
      server.act('tomasz', 'chat_action_send_msg', {
        session_id: GROUP,
        msg_id: randomUUID(),
        msg_type: 'file',
        body: JSON.stringify(photo),
      })
    else server.say(at % 3 ? 'tomasz' : 'nora', GROUP, `Line ${at}. ${'More words. '.repeat((at * 7) % 23)}`)
  }
  server.act('nora', 'chat_action_seen', {
    session_id: GROUP,
    msg_id: server.say('tomasz', GROUP, 'The end'),
  })
}

async function jumps(chat: Conversation, { sandbox }: Stage): Promise<Figure[]> {
  const { chat: server } = sandbox.control
  const { page, list } = chat
  const threads = new Set<string>()
  await page.route(/id=late-/, async (route) => {
    await wait(300)
    await route.fulfill({ body: demoFile('mast.jpg'), headers: { 'Access-Control-Allow-Origin': '*' } })
  })
  await chat.row('The end').waitFor()
  await wait(1500)
  assert.ok((await list.evaluate((box) => box.scrollHeight)) < 5000, 'The older pages are there already')

  const frames = await watchFrames(list)
  for (let line = 0; line < 6; line++) await chat.input.press('Shift+Enter', { delay: 40 })
  await wait(200)
  const growing = await frames.evaluate((all) => all.splice(0))
  assert.ok(growing.reduce((sum, { moved }) => sum + moved, 0) < -60, "The composer didn't grow")

  await list.hover({ position: { x: 8, y: 300 } })
  let turns = 0
  let pictures = 0
  let aside: Locator | undefined
  for (; !(await chat.row('Line 0.').isVisible()); turns++) {
    await page.waitForFunction(
      (least) => (document.querySelector('#chat-messages-list')?.scrollTop ?? 0) >= least,
      WHEEL_PX,
    )
    await page.mouse.wheel(0, -WHEEL_PX)
    await wait(16)
    // A thread's preview that appears in view moves what is below it, which would count as a jump. So the wheel waits
    // for the preview before it brings the thread's row into view.
    if (turns % 10 === 1) await aside?.waitFor({ state: 'attached' })
    if (turns % 10 === 1) aside = undefined
    if (turns % 10 !== 9) continue
    server.say('tomasz', GROUP, `Meanwhile ${turns}`)
    pictures += await list.locator('.picture img').count()
    // A thread starts under a row that is drawn above the view.
    const threadId = await list.evaluate((box) => {
      const above = (row: Element) => box.getBoundingClientRect().top - row.getBoundingClientRect().bottom
      const rows = [...box.querySelectorAll<HTMLElement>('article:not(:has(.thread-link))')]
      return rows.find((row) => above(row) > 300 && above(row) < 400)?.dataset.messageId
    })
    if (!threadId || threads.has(threadId)) continue
    threads.add(threadId)
    server.act('tomasz', 'chat_action_thread_create', {
      session_id: GROUP,
      thread_id: threadId,
      name: 'Aside',
    })
    aside = list.locator(`[data-message-id="${server.say('tomasz', GROUP, 'An aside', { threadId })}"]`)
  }
  await wait(300)
  const moves = (await frames.jsonValue()).map(({ moved }) => moved)
  const turned = moves.map((moved) => Math.max(0, Math.round(moved / WHEEL_PX)))
  assert.ok(pictures > 0 && turns > 300 && threads.size > 5, 'Too little happened')
  const followed = turned.reduce((sum, count) => sum + count)
  return [
    {
      name: 'The row being read strays from the wheel, worst frame',
      value: Math.max(...moves.map((moved, at) => Math.abs(moved - (turned[at] ?? 0) * WHEEL_PX))),
      unit: 'px',
      atMost: 1,
    },
    {
      name: `Turns of the wheel, of ${turns}, that the view didn't follow`,
      value: Math.abs(turns - followed),
      unit: 'times',
      atMost: 0,
    },
    {
      name: 'The last row is hidden by a growing composer',
      value: Math.max(0, ...growing.map(({ belowView }) => belowView)),
      unit: 'px',
      atMost: 1,
    },
  ]
}

/** Milliseconds from each key to the end of the frame that shows it. */
async function typeInto(field: Locator, keys: number): Promise<number[]> {
  const times = await field.evaluateHandle((area) => {
    const taken: number[] = []
    ;(area as HTMLElement).onkeydown = ({ timeStamp }) =>
      requestAnimationFrame(() => setTimeout(() => taken.push(performance.now() - timeStamp)))
    return taken
  })
  // The tab comes to the front, since one behind another draws only once a second.
  await field.page().bringToFront()
  await field.focus()
  for (let key = 0; key < keys; key++) {
    await field.page().keyboard.press(key % 6 === 5 ? 'Space' : 'a')
    await wait(key % 10 === 9 ? 120 : 15)
  }
  await field.page().waitForFunction(([taken, count]) => taken.length === count, [times, keys] as const)
  return times.jsonValue()
}

const countChanges = (part: Locator) =>
  part.evaluateHandle((element) => {
    const changes = { count: 0 }
    const everything = { subtree: true, childList: true, attributes: true, characterData: true }
    new MutationObserver((records) => (changes.count += records.length)).observe(element, everything)
    return changes
  })

async function lag(chat: Conversation, { sandbox }: Stage): Promise<Figure[]> {
  const { page, list, input } = chat
  while (!(await list.locator(`[data-message-id="${GROUP}-1"]`).isVisible())) {
    await list.evaluate((box) => box.scrollTo(0, 0))
    await wait(20)
  }
  const draft = 'A long draft. '.repeat(643)
  await input.fill(draft)
  await list.locator('[data-index="4999"]').waitFor()
  // In a window of its own: behind another tab, a page would believe that its window has moved, and look for its rows.
  const bare = (await page.context().browser()?.newPage()) ?? assert.fail()
  await bare.setContent(
    `<textarea spellcheck="false" style="width: 760px; height: 112px; font: 14px/20px sans-serif">${draft}</textarea>`,
  )
  await bare.locator('textarea').press('Control+End')
  await wait(3500)

  // Drafts lie in a map that the page doesn't hand out, so every map notes when it gets one.
  const saves = await page.evaluateHandle(() => {
    const times: number[] = []
    const set = Reflect.get(Map.prototype, 'set')
    Map.prototype.set = function (key: unknown, value: unknown) {
      if (value instanceof Object && 'clipboardFiles' in value && typeof key === 'string')
        times.push(performance.now())
      return set.call(this, key, value)
    }
    return times
  })
  const rowChanges = await countChanges(list)
  const colleague = setInterval(
    () => sandbox.control.chat.act('tomasz', 'chat_action_typing', { session_id: GROUP }),
    500,
  )
  const [ours, theirs]: [number[], number[]] = [[], []]
  for (let round = 0; round < 4; round++) {
    ours.push(...(await typeInto(input, 50)))
    theirs.push(...(await typeInto(bare.locator('textarea'), 50)))
  }
  await chat.box.getByText('is typing').waitFor()
  clearInterval(colleague)
  assert.equal((await input.inputValue()).length, draft.length + 200)
  const saved = await saves.jsonValue()
  assert.ok(saved.length > 0, 'The draft was never stored')
  const redrawn = (await rowChanges.jsonValue()).count

  await bare.close()
  await chat.box.getByText('is typing').waitFor({ state: 'detached' })
  await input.focus()
  const changes = await countChanges(page.locator('body'))
  await wait(10_000)
  const animations = await page.evaluate(() => document.getAnimations().length)
  return [
    {
      name: 'Key to paint with 5,000 messages, against a bare text area (95th percentile)',
      value: percentile95(ours) / percentile95(theirs),
      atMost: 2,
    },
    { name: 'Key to paint (95th percentile)', value: percentile95(ours), unit: 'ms' },
    { name: 'Changes in the list while typing', value: redrawn, unit: 'times', atMost: 0 },
    {
      name: 'Drafts stored within 50 ms of the one before',
      value: saved.filter((time, at) => time - (saved[at - 1] ?? 0) < 49).length,
      unit: 'times',
      atMost: 0,
    },
    {
      name: 'Changes and animations in 10 s of rest',
      value: (await changes.jsonValue()).count + animations,
      unit: 'times',
      atMost: 0,
    },
  ]
}

async function hardTexts(chat: Conversation, { sandbox }: Stage): Promise<Figure[]> {
  const texts = [
    '<img src=x onerror=alert(1)><b>bold</b>',
    `https://example.com/[${userIdOf('101')}:" onclick="alert(1)]/end`,
    `\`\`\`${'x'.repeat(10_000)}\`\`\``,
    `\`\`\`js\n${'f(1, "a"); '.repeat(900)}\`\`\``,
    'a.'.repeat(5000),
    `a.com/${').'.repeat(4990)}`,
  ]
  await wait(2000)
  const tasks = await chat.page.evaluateHandle(() => {
    const lengths: number[] = []
    new PerformanceObserver((found) =>
      lengths.push(...found.getEntries().map(({ duration }) => duration)),
    ).observe({ type: 'longtask' })
    return lengths
  })
  const browser = chat.page.context().browser()
  await browser?.startTracing(chat.page, { categories: TASK_CATEGORIES })
  for (const text of texts) {
    const id = sandbox.control.chat.say('tomasz', GROUP, text, { mentions: ['nora'] })
    await wait(1000)
    const shown = await chat.list.evaluate(
      (box, messageId) => box.querySelector(`[data-message-id="${messageId}"] .text`)?.textContent,
      id,
    )
    assert.ok(
      shown?.includes(text.replaceAll(/```(js\n)?/g, '').replace(/\[.*?:(.*?)\]/, '@$1')),
      `Not shown as text: ${text.slice(0, 40)}`,
    )
  }
  return [
    {
      name: 'Hard texts: the most processor time of one task',
      value: mostTaskTime(String(await browser?.stopTracing())),
      unit: 'ms',
    },
    {
      name: 'Tasks over 50 ms for markup and texts of 10,000 letters',
      value: (await tasks.jsonValue()).length,
      unit: 'times',
      atMost: 0,
    },
  ]
}

export default async function measure(): Promise<Figure[]> {
  try {
    return [
      ...(await withChat(30, hardTexts)),
      ...(await withChat(1, jumps, writeHistory)),
      ...(await withChat(5000, lag)),
    ]
  } finally {
    await closeSharedBrowser()
  }
}
