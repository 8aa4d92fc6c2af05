// The chat: the list of conversations, an open chat, groups and their dialogs.
import type { Page } from 'playwright-core'
import { choose, chooseForMessage, messages, openChat, openChatTab, press, search } from '#e2e/chat/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const HARBOUR = 'Gdańsk harbour rollout'
const LAST_TEXT = 'can you sign this before noon?'

const inChat =
  (name: string, then?: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    const { page } = await stage.client('nora')
    await openChatTab(page)
    await openChat(page, name)
    if (name === HARBOUR) await page.locator('.group-chat .status', { hasText: /^\d/ }).waitFor()
    await then?.(page)
    return page
  }

export default {
  chat: inChat(HARBOUR),
  'chat-contact': inChat('Tomasz Wiśniewski', (page) => press(page, 'More options')),
  'chat-search': inChat(HARBOUR, async (page) => {
    await search(page, 'sensor')
    await press(page, 'Messages')
    await page.locator('.conversation-row mark').first().waitFor()
  }),
  'chat-add-participants': inChat(HARBOUR, async (page) => {
    await press(page, 'Add participants')
    await page.getByText('Ingrid Halvorsen', { exact: true }).click()
  }),
  'chat-new-group': inChat('Tomasz Wiśniewski', async (page) => {
    await page.locator('.contact-idle').getByRole('button', { name: 'Create group chat' }).click()
    await page.locator('.group-creation').waitFor()
  }),
  'chat-forward': inChat(HARBOUR, async (page) => {
    await chooseForMessage(page, LAST_TEXT, 'Forward')
    await page.getByRole('dialog').getByText('Sales').click()
  }),
  'chat-message-info': inChat(HARBOUR, async (page) => {
    await chooseForMessage(page, 'Yes, I raised it', 'Info')
    await page.locator('.message-info .tabs').waitFor()
  }),
  'chat-threads': inChat(HARBOUR, async (page) => {
    await page
      .getByRole('button', { name: /^Threads/ })
      .first()
      .click()
    await page.getByRole('dialog').locator('.list-row').first().waitFor()
  }),
  async 'chat-none-open'(stage) {
    const { page } = await stage.client('nora')
    await openChatTab(page)
    await page.locator('#unread-messages-dropdown').click()
    return page
  },
  'chat-closed': inChat(HARBOUR, async (page) => {
    await page.locator('#conversations-dropdown').click()
    await choose(page, 'Show closed chats')
  }),
  'chat-collapsed': inChat(HARBOUR, async (page) => {
    await press(page, 'Collapse conversations')
    await page.locator('#conversations-dropdown').click()
  }),
  async 'chat-offline'(stage) {
    const page = await inChat(HARBOUR)(stage)
    stage.sandbox.control.chat.setConnected(false)
    await page.locator('.status-bar').waitFor()
    return page
  },
  'chat-transfer-admin': inChat(HARBOUR, async (page) => {
    await press(page, 'Group info')
    await press(page, 'Transfer admin')
    await page.locator('.group-participants').getByText('Amara Okonkwo').click()
  }),
  'chat-group-info': inChat(HARBOUR, (page) => press(page, 'Group info')),
  'chat-delete-message': inChat(HARBOUR, async (page) => {
    await chooseForMessage(page, 'Yes, I raised it', 'Delete')
    await page.getByRole('radiogroup').waitFor()
  }),
  'chat-message-menu': inChat(HARBOUR, (page) =>
    messages(page).getByText(LAST_TEXT).click({ button: 'right' }),
  ),
} satisfies Screens
