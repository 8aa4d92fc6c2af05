// How to reach each screen from wherever the program is; the screenshots command goes through this table.
import type { Page } from 'playwright-core'
import type { SandboxFacts } from '#scripts/sharedSandbox.ts'

type OpenScreen = (page: Page, sandbox: SandboxFacts) => Promise<void>

export async function signIn(page: Page, { accounts }: SandboxFacts, which = 0): Promise<void> {
  const account = accounts[which]
  if (!account) throw new Error(`There is no demo account ${which}`)
  await page.locator('#email-input').fill(account.email)
  await page.locator('#pass-input').fill(account.password)
  await page.locator('#pass-input').press('Enter')
  await page.waitForURL((url) => !url.pathname.startsWith('/login'))
}

export const screens: Record<string, OpenScreen> = {
  'sign-in': async (page) => {
    await page.locator('#email-input').waitFor()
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
