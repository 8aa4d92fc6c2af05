// The chat: the list of conversations, an open chat, groups and their dialogs.
import type { Page } from 'playwright-core'
import { openChat, openChatTab } from '#e2e/chat/steps.ts'
import type { Screens } from '#e2e/screens.ts'

const HARBOUR = 'Gdańsk harbour rollout'

const inChat =
  (name: string, then?: (page: Page) => Promise<unknown>): Screens[string] =>
  async (stage, look) => {
    const { page } = await stage.client('nora', look)
    await openChatTab(page)
    await openChat(page, name)
    await then?.(page)
    return page
  }

export default {
  chat: inChat(HARBOUR),
  'chat-contact': inChat('Tomasz Wiśniewski', (page) =>
    page.locator('.contact-idle .lucide-ellipsis').first().click(),
  ),
} satisfies Screens
