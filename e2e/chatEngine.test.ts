// The chat engine in the running program: three clients, lost links, a refused synchronisation, files, notifications.
import type { Page } from 'playwright-core'
import { expect, vi } from 'vitest'
import { composer, messages, openChat, openChatTab, row } from '#e2e/chat/steps.ts'
import { test } from '#e2e/journey.ts'
import { Conversation } from '#e2e/messages/conversation.ts'
import { signIn, signOut } from '#e2e/signIn.ts'
import { ChatActions, ThreadActions } from '#ui/chat/chat.wire.ts'

// Several sign-ins each, and the pauses between tries to reconnect.
vi.setConfig({ testTimeout: 90_000 })

async function enterChat(page: Page, name: string): Promise<void> {
  await openChatTab(page)
  await openChat(page, name)
}

test('what one writes and changes reaches her other window and her colleague, also after he was away', async ({
  stage,
}) => {
  const { chat } = stage.sandbox.control
  chat.startWith({ chats: 1, messages: 3 })
  const clients = await stage.clients('nora', 'nora', 'tomasz')
  const [nora, second, tomasz] = clients
  await Promise.all(clients.map(({ page }) => enterChat(page, 'Group 1')))
  await composer(nora.page).fill('Handover on Friday')
  await composer(nora.page).press('Enter')
  for (const { page } of [second, tomasz]) await messages(page).getByText('Handover on Friday').waitFor()

  await signOut(tomasz.page)
  const session_id = 'group-1'
  const msg_id = chat.sessionsOf('nora')[0]?.message?.id
  chat.act('nora', ChatActions.EDIT_MESSAGE, {
    session_id,
    msg_id,
    msg_type: 'text',
    body: 'Handover on Monday',
  })
  chat.act('nora', ChatActions.REACT, { session_id, msg_id, reaction_type: 3, reaction_status: 'new' })
  chat.act('nora', ChatActions.DELETE_MESSAGES, { session_id, msg_ids: ['group-1-3'], for_everyone: true })
  chat.say('nora', session_id, 'Bring your gate pass')
  await signIn(tomasz.page, { accounts: [tomasz] })
  await enterChat(tomasz.page, 'Group 1')
  for (const { page, errors } of clients) {
    for (const text of ['Handover on Monday', /deleted/i, 'Bring your gate pass'])
      await messages(page).getByText(text).first().waitFor()
    await messages(page).getByRole('img', { name: 'Celebrate' }).waitFor()
    expect(errors).toEqual([])
  }
})

test('the drafts of a chat and a thread outlive a lost link and two failed tries, but not a sign-out', async ({
  stage,
}) => {
  const { control } = stage.sandbox
  control.chat.startWith({ chats: 1, messages: 3 })
  const threadId = 'group-1-1'
  control.chat.act('tomasz', ThreadActions.CREATE, {
    session_id: 'group-1',
    thread_id: threadId,
    name: 'Aside',
  })
  control.chat.say('tomasz', 'group-1', 'An aside', { threadId })
  control.chat.say('tomasz', 'group-1', 'A question')
  const nora = await stage.client('nora')
  const { page } = nora
  await enterChat(page, 'Group 1')
  await composer(page).evaluate((box) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['1,2'], 'numbers.csv', { type: 'text/csv' }))
    box.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  const [chat, thread] = [new Conversation(page), new Conversation(page, 'thread')]
  const openThread = () => chat.row('An aside').locator('.bubble').click()
  await chat.use(chat.row('A question'), 'Reply')
  await chat.input.fill('Half a thought')
  await openThread()
  await thread.input.fill('The other half')

  control.addFault({ kind: 'refuse', times: 2 })
  control.disconnect(nora.email)
  await chat.input.waitFor({ state: 'detached' })
  await chat.input.waitFor({ timeout: 25_000 })
  expect(await chat.input.inputValue()).toBe('Half a thought')
  await page.getByText('numbers.csv').first().waitFor()
  await chat.box.getByText('A question').waitFor()
  await openThread()
  expect(await thread.input.inputValue()).toBe('The other half')

  await signOut(page)
  await signIn(page, { accounts: [nora] })
  await enterChat(page, 'Group 1')
  expect([await composer(page).inputValue(), await page.getByText('numbers.csv').count()]).toEqual(['', 0])
  await openThread()
  expect(await thread.input.inputValue()).toBe('')
})

test('after a refused synchronisation chat works by itself; a mention breaks the mute and leads to its group', async ({
  stage,
}) => {
  const { control } = stage.sandbox
  control.addFault({ kind: 'answer', path: '/fss/file', status: 500, times: 1 })
  const { page } = await stage.client('nora')
  await page.getByText('Your chats could not be brought up to date').waitFor()
  await openChatTab(page)
  await row(page, 'Firmware releases').waitFor()

  const shown = await page.evaluateHandle(() => {
    const all: Notification[] = []
    globalThis.Notification = class extends Notification {
      constructor(title: string, options?: NotificationOptions) {
        super(title, options)
        all.push(this)
      }
    }
    return all
  })
  control.chat.say('soren', 'firmware', 'Nothing for you')
  control.chat.say('soren', 'firmware', 'But this is', { mentions: ['nora'] })
  await expect
    .poll(() => shown.evaluate((all) => all.map(({ body }) => body)))
    .toEqual(['Søren Kjærgaard\nMentioned you'])
  await shown.evaluate(([first]) => first?.dispatchEvent(new Event('click')))
  await row(page, 'Firmware releases').and(page.locator('.selected')).waitFor()
})

test('a file goes up and down with progress, until it is cancelled or deleted; one that is gone says so', async ({
  stage,
}) => {
  const { chat } = stage.sandbox.control
  chat.startWith({ chats: 1, messages: 1 })
  const { page } = await stage.client('nora')
  await enterChat(page, 'Group 1')
  const progress = messages(page).getByRole('progressbar')
  const download = messages(page).getByRole('button', { name: 'Download', exact: true })
  const send = async (name: string, meanwhile?: () => Promise<void>) => {
    const file = { name, mimeType: 'application/zip', buffer: Buffer.alloc(1_000_000) }
    await page.locator('#chat-message-box-container-id input[type=file]').setInputFiles(file)
    await progress.waitFor()
    await meanwhile?.()
    await progress.waitFor({ state: 'detached' })
  }

  const cancel = () => messages(page).getByRole('button', { name: 'Cancel', exact: true }).press('Enter')

  chat.slowFiles(20_000)
  await send('logs.zip', cancel)
  chat.slowFiles(5_000_000)
  await messages(page).getByRole('button', { name: 'Try again' }).last().click()
  await messages(page)
    .getByRole('img', { name: /Sent|Delivered/ })
    .waitFor()
  expect(chat.sessionsOf('nora')[0]?.messages).toHaveLength(2)
  chat.slowFiles(20_000)
  await download.click()
  await cancel()
  await download.click()
  await progress.and(page.locator(':not([aria-valuenow="0"])')).waitFor()
  const msg_ids = [chat.sessionsOf('nora')[0]?.message?.id]
  const cancelled = page.waitForEvent('requestfailed')
  chat.act('nora', ChatActions.DELETE_MESSAGES, { session_id: 'group-1', msg_ids, for_everyone: true })
  expect((await cancelled).url()).toContain('/fss/file')

  chat.slowFiles(700_000)
  await send('gone.zip')
  chat.deleteFile('gone.zip')
  await download.click()
  await page.getByText('The file was deleted from the server').waitFor()
})
