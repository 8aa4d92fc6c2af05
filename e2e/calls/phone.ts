// A person at their softphone, in a journey: they use the dial pad and the cards of the stack, and the test listens in.
import type { Locator, Page } from 'playwright-core'
import type { App } from 'vue'
import type { Router } from 'vue-router'
import { installProbe, LOADED_MODULES } from '#e2e/calls/probe.ts'
import { button, numberField } from '#e2e/calls/screen.ts'
import type { Client, ClientOptions, Stage } from '#e2e/stage.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'

/** Long enough to hear the fake microphone, which beeps about once a second. */
const LISTEN_MS = 1200

/** Goes to another screen, where the stack of calls shows. The voice screen has none, since it shows the calls itself. */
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

  /** Signs in and leaves the voice screen, so that the stack of calls shows. */
  static async signIn(stage: Stage, mailbox: string, options?: ClientOptions): Promise<Phone> {
    const client = await stage.client(mailbox, options)
    await leaveVoiceScreen(client.page)
    return Phone.#listenTo(client)
  }

  /** Signs in and stays on the voice screen, where each call has a screen of its own. */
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

  /** Tells the page that the network is back. Otherwise the program would try again only after ever longer pauses. */
  hearOfNetwork(): Promise<unknown> {
    return this.page.evaluate(() => dispatchEvent(new Event('online')))
  }

  command(name: string, ...payload: unknown[]): Promise<void> {
    return this.page.evaluate((given) => probe.command(given.name, ...given.payload), { name, payload })
  }

  /** Dials on the dial pad of the voice screen, or from any other screen on that of the top bar. */
  async dial(number: string): Promise<void> {
    const { page } = this
    if (!page.url().includes('/voice')) await button(page.locator('.top-bar'), 'Dial pad').click()
    await numberField(page).fill(number)
    await numberField(page).press('Enter')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }

  /** The card that shows the text, or any card when no text is given. */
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
