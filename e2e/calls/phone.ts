// A person at their softphone, in a journey: they use the dial pad and the cards of the stack, and the test listens in.
import type { Locator, Page } from 'playwright-core'
import type { App } from 'vue'
import type { Router } from 'vue-router'
import { installProbe, LOADED_MODULES } from '#e2e/calls/probe.ts'
import { button, numberField } from '#e2e/calls/screen.ts'
import type { Client, ClientOptions, Stage } from '#e2e/stage.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'

/** The fake microphone beeps about once a second. */
const LISTEN_MS = 1200

/** The voice screen shows the calls itself, so there is no stack over it. */
export async function leaveVoiceScreen(page: Page): Promise<void> {
  await page.locator('#remoteAudio').waitFor({ state: 'attached' })
  await page.evaluate(
    async (chats) => {
      const root = document.querySelector('#app') as unknown as { __vue_app__: App }
      const router: Router = root.__vue_app__.config.globalProperties.$router
      if (!router.currentRoute.value.path.startsWith('/voice')) return
      await router.push(chats)
    },
    { name: RouteNames.NO_ACTIVE_SESSION, params: { sessions: 'chat' } },
  )
}

export class Phone {
  readonly page: Page
  readonly email: string
  readonly errors: Error[]

  /** Where the stack shows. */
  static async signIn(stage: Stage, mailbox: string, options?: ClientOptions): Promise<Phone> {
    const client = await stage.client(mailbox, options)
    await leaveVoiceScreen(client.page)
    return Phone.#listenTo(client)
  }

  /** Where the call screens show. */
  static async onVoiceScreen(stage: Stage, mailbox: string, options?: ClientOptions): Promise<Phone> {
    const client = await stage.client(mailbox, options)
    await numberField(client.page).waitFor()
    return Phone.#listenTo(client)
  }

  static async #listenTo(client: Client): Promise<Phone> {
    const phone = new Phone(client)
    await phone.page.evaluate(installProbe, await phone.page.evaluateHandle<object[]>(LOADED_MODULES))
    await phone.registered()
    return phone
  }

  private constructor({ page, email, errors }: Client) {
    this.page = page
    this.email = email
    this.errors = errors
  }

  async registered(isRegistered = true): Promise<void> {
    await this.page.waitForFunction((wanted) => probe.state.isSipRegistered === wanted, isRegistered)
  }

  /** The network is back. Untold, the program would try again after ever longer pauses. */
  hearOfNetwork(): Promise<unknown> {
    return this.page.evaluate(() => dispatchEvent(new Event('online')))
  }

  command(name: string, ...payload: unknown[]): Promise<void> {
    return this.page.evaluate((given) => probe.command(given.name, ...given.payload), { name, payload })
  }

  /** On the voice screen's dial pad, or else on the top bar's. */
  async dial(number: string): Promise<void> {
    const { page } = this
    if (!page.url().includes('/voice')) await button(page.locator('.top-bar'), 'Dial pad').click()
    await numberField(page).fill(number)
    await numberField(page).press('Enter')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }

  /** The card that shows the text; any card without one. */
  card(text = ''): Locator {
    return this.page.locator('.call-card', { hasText: text })
  }

  press(button: string, card = ''): Promise<void> {
    return this.card(card).getByRole('button', { name: button, exact: true }).click()
  }

  /** Whether somebody is to be heard from the speaker. */
  async hears(): Promise<boolean> {
    return (await this.page.evaluate((ms) => probe.loudest(ms), LISTEN_MS)) >= 0.02
  }

  leftovers(): Promise<ReturnType<typeof probe.leftovers>> {
    return this.page.evaluate(() => probe.leftovers())
  }

  failures(): Promise<string[]> {
    return this.page.locator('.toast-message p', { hasText: 'Call failed' }).allInnerTexts()
  }
}

export const NOTHING_LEFT = { microphones: 0, connections: 0, timers: 0, sounds: [] }
