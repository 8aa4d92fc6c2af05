// Messages of every kind, a thread, the composer at work, and the preview.
import type { Page } from 'playwright-core'
import { Conversation, HARBOUR } from '#e2e/messages/conversation.ts'
import type { Screens } from '#e2e/screens.ts'

async function harbour({ page }: { page: Page }): Promise<Conversation> {
  const chat = await Conversation.open(page, HARBOUR)
  await chat.row('Acceptance report').waitFor()
  return chat
}

export default {
  async 'messages-thread'(stage) {
    const chat = await harbour(await stage.client('nora'))
    await chat.row('reference sensor').locator('.bubble').click()
    const thread = new Conversation(chat.page, 'thread')
    await thread.say('Then 28 it is')
    await thread.use(thread.row('reference sensor'), 'Reply')
    await thread.input.pressSequentially('Thank you @')
    return chat.page
  },
  async 'messages-files'(stage) {
    const chat = await Conversation.open((await stage.client('nora')).page, 'Priya Raghunathan')
    await chat.use(chat.row('a third more'), 'Reply')
    await chat.paste('Prices of the new cups.txt')
    await chat.page.keyboard.press('Control+E')
    await chat.page
      .getByRole('menuitem', { name: /grinning face/ })
      .first()
      .waitFor()
    return chat.page
  },
  async 'messages-recording'(stage) {
    const chat = await harbour(await stage.client('nora'))
    await chat.box.getByRole('button', { name: 'Record a voice message' }).click()
    await chat.box.getByText(/^0:(?!0[01])\d\d/).waitFor()
    await chat.row('sign this').locator('.bubble').hover()
    await chat.row('sign this').getByRole('button', { name: 'React' }).hover()
    return chat.page
  },
  async 'messages-editing'(stage) {
    const chat = await harbour(await stage.client('nora'))
    await chat.say('On its way')
    await chat.choose(chat.row('On its way'), 'Edit')
    return chat.page
  },
  async 'messages-preview'(stage) {
    const chat = await harbour(await stage.desktop('nora'))
    await chat.list.getByRole('button', { name: /^Open: Acceptance/ }).click()
    await chat.page.locator('.pdf-page').first().waitFor()
    return chat.page
  },
} satisfies Screens
