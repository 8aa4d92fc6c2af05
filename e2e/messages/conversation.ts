// A chat or a thread on a page, as journeys, pictures and benchmarks use it.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { openChat, openChatTab } from '#e2e/chat/steps.ts'

export const HARBOUR = 'Gdańsk harbour rollout'

export const demoFile = (name: string): Buffer =>
  readFileSync(join(import.meta.dirname, '../../sandbox/files/demo', name))

export class Conversation {
  readonly page: Page
  readonly list: Locator
  readonly box: Locator
  readonly input: Locator

  constructor(page: Page, kind: 'chat' | 'thread' = 'chat') {
    this.page = page
    this.list = page.locator(`#${kind}-messages-list`)
    this.box = page.locator(`#${kind}-message-box-container-id`)
    this.input = page.locator(`#${kind}-message-box-input`)
  }

  /** Opens a chat by its name in the list of conversations. */
  static async open(page: Page, name: string): Promise<Conversation> {
    const chat = new Conversation(page)
    await openChatTab(page)
    await chat.switchTo(name)
    return chat
  }

  async switchTo(name: string): Promise<void> {
    await openChat(this.page, name)
  }

  row(text: string | RegExp): Locator {
    return this.list.locator('article').filter({ hasText: text })
  }

  async say(text: string): Promise<void> {
    await this.input.fill(text)
    await this.input.press('Enter')
  }

  /** Presses a button that shows beside a message when the pointer is on it. */
  async use(row: Locator, name: string): Promise<void> {
    await row.locator('.bubble').hover()
    // A row that has just moved takes no press yet.
    await row.locator('xpath=ancestor-or-self::*[@data-settling]').first().waitFor({ state: 'detached' })
    await row.getByRole('button', { name, exact: true }).click()
  }

  async choose(row: Locator, entry: string): Promise<void> {
    await this.use(row, 'Options')
    await this.page.getByRole('menuitem', { name: entry, exact: true }).click()
  }

  pick(files: Record<string, Buffer>, mimeType: string): Promise<void> {
    const picked = Object.entries(files).map(([name, buffer]) => ({ name, buffer, mimeType }))
    return this.box.locator('input[type=file]').setInputFiles(picked)
  }

  paste(name: string): Promise<void> {
    return this.input.evaluate((field, fileName) => {
      const clipboardData = new DataTransfer()
      clipboardData.items.add(new File(['notes'], fileName, { type: 'text/plain' }))
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    }, name)
  }

  async drop(name: string): Promise<void> {
    const dataTransfer = await this.page.evaluateHandle((fileName) => {
      const data = new DataTransfer()
      data.items.add(new File(['notes'], fileName, { type: 'text/plain' }))
      return data
    }, name)
    await this.list.dispatchEvent('dragenter', { dataTransfer })
    await this.page.locator('.dropzone').dispatchEvent('drop', { dataTransfer })
  }

  idsInView(): Promise<(string | undefined)[]> {
    return this.list.evaluate(async (list) => {
      await new Promise(requestAnimationFrame)
      const view = list.getBoundingClientRect()
      return [...list.querySelectorAll('article')]
        .filter(
          (row) =>
            row.getBoundingClientRect().bottom > view.top && row.getBoundingClientRect().top < view.bottom,
        )
        .map((row) => row.dataset.messageId)
    })
  }

  /** Goes up until `isDone` holds, and looks at every row on the way: those just outside the view are drawn too. */
  async scrollUp(isDone: () => Promise<boolean>, look?: () => Promise<unknown>): Promise<void> {
    do {
      await look?.()
      await this.list.evaluate(async (list) => {
        list.scrollBy(0, -list.clientHeight - 400)
        await new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted)))
      })
    } while (!(await isDone()))
    await look?.()
  }
}
