// The ways to About and to the feedback forms.
import type { BrowserContext, Page } from 'playwright-core'
import type { Program } from '#e2e/program.ts'
import { signIn, userButton } from '#e2e/signIn.ts'
import type { ClientOptions, Stage } from '#e2e/stage.ts'
import { build, MAKER_DOMAIN } from '#host/utils/build.ts'

export async function openHelp(page: Page, tab: 'About' | 'Feedback'): Promise<void> {
  await userButton(page).click()
  await page.getByRole('menuitem', { name: 'Help' }).click()
  await helpTab(page, tab).click()
}

export const helpTab = (page: Page, name: string) =>
  page.locator('.help-view').getByRole('link', { name, exact: true })

export async function openAboutWindow(program: Program): Promise<Page> {
  await program.page.locator('h1, .top-bar').first().waitFor()
  await program.desktop.click('application', 'Help', 'About Varnok Zave')
  return program.window('about')
}

/** The full form, which only the maker's own PBX brings. */
export async function openFullForm(stage: Stage, options?: ClientOptions): Promise<Page> {
  const { page } = await stage.program(options)
  await page.locator('#host-input').fill(build.makerPbx)
  await signIn(page, stage.sandbox)
  await openHelp(page, 'Feedback')
  return page
}

/** The shared browser knows no name of the maker's. */
export const leadMakerToSandbox = (stage: Stage) => (context: BrowserContext) =>
  context.route(`https://*.${MAKER_DOMAIN}/**`, (route) =>
    route.continue({
      url: new URL(new URL(route.request().url()).pathname, stage.sandbox.browserAddress).href,
    }),
  )
