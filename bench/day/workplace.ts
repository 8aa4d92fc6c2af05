// Where the day's figures are taken: a large company, and a program that has Nora's whole history.
import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import { storedCounts } from '#bench/storedCounts.ts'
import { row } from '#e2e/chat/steps.ts'
import type { Program } from '#e2e/program.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'

export const CHATS = 2000
export const MESSAGES = 200_000
const COLLEAGUES = 5000
const FIRST_SYNC_MS = 180_000

export async function inLargeCompany<Result>(
  use: (stage: Stage) => Promise<Result>,
  messages = MESSAGES,
): Promise<Result> {
  const stage = await Stage.open({ crowd: COLLEAGUES })
  try {
    stage.sandbox.control.chat.startWith({ chats: CHATS, messages: messages / CHATS })
    return await use(stage)
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}

/** Waits until the first synchronisation is through and the list shows. */
export async function awaitHistory(page: Page): Promise<void> {
  await page.locator('nav .lucide-message-square').first().click()
  await row(page, `Group ${CHATS}`).waitFor({ timeout: FIRST_SYNC_MS })
}

export async function awaitStoredHistory(program: Program): Promise<void> {
  await awaitHistory(program.page)
  assert.deepEqual(storedCounts(program, '101.db'), { chats: CHATS, messages: MESSAGES })
}

/**
 * Signs in as on the evening before. Gives the home folder, from which the program starts with its token and its
 * history.
 */
export async function signInOnce(stage: Stage): Promise<string> {
  const program = await stage.desktop('nora')
  await awaitStoredHistory(program)
  await program.stop({ keepHome: true })
  return program.home
}
