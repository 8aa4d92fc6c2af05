// The pages of the settings.
import type { Page } from 'playwright-core'
import { openSettings, type SettingsPage } from '#e2e/preferences/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const settings =
  (name: SettingsPage, tab?: number, prepare?: (page: Page) => Promise<unknown>): Screen =>
  async (stage) => {
    stage.sandbox.control.configure({ fields: { country_code: 'US' } })
    const { page } = await stage.desktop('nora')
    // The dialog that is closed here asks for the emergency location.
    await page.getByRole('dialog').waitFor()
    await page.keyboard.press('Escape')
    await openSettings(page, name, tab)
    await prepare?.(page)
    return page
  }

async function chooseOption(page: Page, index: number) {
  await page.locator('.settings-page .base-select').click()
  await page.getByRole('option').nth(index).click()
}

export default {
  'preferences-phone': settings('Phone', 0, (page) => chooseOption(page, 2)),
  'preferences-emergency': settings('Phone', 1, (page) => chooseOption(page, 1)),
  'preferences-audio': settings('Audio', undefined, async (page) => {
    await page.getByRole('checkbox').click()
    await page.locator('.test').first().click()
  }),
  'preferences-alerts': settings('Alerts'),
  'preferences-pop-up': settings('Modules'),
  'preferences-click-to-dial': settings('Modules', 1),
  'preferences-add-ons': settings('Modules', 1, async (page) => {
    await page.locator('.offer button').click()
    await page.getByRole('radiogroup').waitFor()
  }),
  'preferences-meeting': settings('Meeting'),
  'preferences-chat': settings('Chat', undefined, (page) => page.getByRole('slider').fill('1.5')),
  'preferences-appearance': settings('Appearance'),
  'preferences-mcp': settings('MCP', undefined, async (page) => {
    await page.locator('.settings-page [role=checkbox]').first().click()
    await page.locator('.settings-page pre').first().waitFor()
  }),
  'preferences-mcp-information': settings('MCP', undefined, (page) => page.locator('.info').click()),
  'preferences-other': settings('Other'),
} satisfies Screens
