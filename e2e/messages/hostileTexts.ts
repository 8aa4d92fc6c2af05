// A public list of texts that break programs, and how a chat is watched while it shows them.
import { createRequire } from 'node:module'
import type { Page } from 'playwright-core'
import type { Stage } from '#e2e/stage.ts'

export const hostileTexts = (
  createRequire(import.meta.url)('big-list-of-naughty-strings') as string[]
).filter((text) => text.trim())

const THREAD = { session_id: 'group-1', thread_id: 'group-1-1' }

/** Prepares the chat "Group 1", with a thread under its first message. */
export function prepareThread({ sandbox: { control } }: Stage): void {
  control.chat.startWith({ chats: 1, messages: 1 })
  control.chat.act('nora', 'chat_action_thread_create', { ...THREAD, name: 'Names' })
  control.chat.say('tomasz', THREAD.session_id, 'The only reply', { threadId: THREAD.thread_id })
}

/** Gives that name to the group and to its open thread, and waits until the page has it. */
export async function rename({ sandbox: { control } }: Stage, page: Page, name: string): Promise<void> {
  control.chat.act('nora', 'chat_action_rename_group', { ...THREAD, name })
  control.chat.act('nora', 'chat_action_thread_rename', { ...THREAD, name })
  await page.waitForFunction(
    (wanted) =>
      [...document.querySelectorAll<HTMLInputElement>('.group-name input, #threadName')].filter(
        ({ value }) => value === wanted,
      ).length === 2,
    name,
  )
}

/**
 * The addresses of the program's own files and of what its engines ask for, since they still look up callers when a chat
 * is open already.
 */
const OWN_REQUEST = /\/(assets|api|counter|fss)\/|\/varnok\.ico$|^(data|blob):/

/**
 * Returns a list that fills with the texts of dialogs that the page opens, and with the addresses that it fetches because
 * of a message.
 */
export function watchMischief(page: Page): string[] {
  const happened: string[] = []
  page.on('dialog', (dialog) => void happened.push(dialog.message()))
  page.on('request', (request) => {
    if (!OWN_REQUEST.test(request.url())) happened.push(request.url())
  })
  return happened
}

/** Finds parts of the page that are wider than their room, and elements that a text has made. */
export const brokenParts = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const parts = [...document.querySelectorAll('.message-slot, .pane-header, .conversation-row, #app')]
    const strangers = document.querySelectorAll(
      ':is(.bubble, .event-line, .pane-header, .row-name) :is(script, iframe, img, [onerror], a:not([href^="http" i], [href^="ftp" i], [href^="mailto:"]))',
    )
    return [...parts.filter((part) => part.scrollWidth > part.clientWidth + 8), ...strangers].map((part) =>
      part.outerHTML.slice(0, 300),
    )
  })
