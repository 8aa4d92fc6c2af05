// How to reach each screen from wherever the program is; the screenshots command goes through this table.
import type { Page } from 'playwright-core'
import type { SandboxFacts } from '#scripts/sharedSandbox.ts'

type OpenScreen = (page: Page, sandbox: SandboxFacts) => Promise<void>

/** Fills in the form and sends it; a saved account that it shows makes room for this one. */
export async function submit(page: Page, email: string, password: string): Promise<void> {
  await page.locator('#pass-input').waitFor()
  if (!(await page.locator('#email-input').isVisible())) {
    await page.locator('.account-details > .link, .account-details .dropdown-button').click()
    const another = page.locator('.accounts-list .another button')
    if (await another.isVisible()) await another.click()
  }
  await page.locator('#email-input').fill(email)
  await page.locator('#pass-input').fill(password)
  await page.locator('#pass-input').press('Enter')
}

export async function signIn(page: Page, { accounts }: SandboxFacts, which = 0): Promise<void> {
  const account = accounts[which]
  if (!account) throw new Error(`There is no demo account ${which}`)
  await submit(page, account.email, account.password)
  await page.waitForURL((url) => !url.pathname.startsWith('/login'))
}

/** Sends the form for a person whom the PBX asks for more, and waits for that view. */
const asPerson =
  (mailbox: string, view: string): OpenScreen =>
  async (page, { domain }) => {
    // Leaves the view of the screen before this one.
    await page.keyboard.press('Escape')
    await submit(page, `${mailbox}@${domain}`, 'larkfield')
    await page.locator(view).first().waitFor()
  }

export const screens: Record<string, OpenScreen> = {
  'sign-in': async (page) => {
    await page.locator('#email-input').waitFor()
  },
  'second-factor': asPerson('ingrid', '#code-input'),
  'choose-edition': asPerson('samuel', '.choose-edition-button'),
  'first-password': asPerson('finn', '#newPasswordInput'),
  'forgotten-password': async (page) => {
    await page.keyboard.press('Escape')
    await page.locator('.auth-form > .link').click()
    await page.locator('#email-reset').waitFor()
  },
  'saved-account': async (page, sandbox) => {
    await page.keyboard.press('Escape')
    // The one with the longest name.
    await signIn(page, sandbox, 3)
    await page.locator('header button').last().click()
    await page.locator('.account-details').waitFor()
  },
  home: async (page, sandbox) => {
    if (new URL(page.url()).pathname.startsWith('/login')) await signIn(page, sandbox)
  },
  logs: async (page, sandbox) => {
    await screens.home?.(page, sandbox)
    await page.evaluate(() => localStorage.setItem('log-verbose', 'true'))
    await page.goto(new URL('/help/logs', page.url()).href)
    await page.getByRole('log').locator('time').first().waitFor()
  },
  'log-viewer': async (page, sandbox) => {
    await screens.home?.(page, sandbox)
    await page.goto(new URL('/log-viewer.html', page.url()).href)
    await page.getByRole('log').locator('time').first().waitFor()
  },
  'click-to-dial': async (page) => {
    await page.goto(new URL('/click-to-dial.html?fwdnum=pauserec', page.url()).href)
    await page.getByRole('heading').waitFor()
  },
}
