// What a user sees after signing in: the frame, the user menu and the notices.
import type { Screens } from '#e2e/screens.ts'

export default {
  home: async (stage) => (await stage.client('nora')).page,
  async 'user-menu'(stage) {
    const { page } = await stage.client('nora')
    await page.locator('.user-info-avatar').click()
    await page.getByRole('menu').waitFor()
    return page
  },
  async 'user-menu-custom-status'(stage) {
    const { page } = await stage.client('nora')
    await page.locator('.user-info-avatar').click()
    await page.locator('[role="menuitem"]:has(.lucide-pencil)').click()
    await page.getByRole('textbox', { name: 'Message' }).fill('At the harbour until three')
    return page
  },
  async 'system-notice'(stage) {
    stage.sandbox.control.configure({ loginNotice: { display_message_code: 2 } })
    const { page } = await stage.client('nora')
    await page.locator('.notices .notice').waitFor()
    return page
  },
  async 'update-alert'(stage) {
    stage.sandbox.control.offerUpdate({ deadline: Math.round(Date.now() / 1000) + 3 * 24 * 3600 })
    const { page } = await stage.desktop('nora')
    await page.locator('.update-alert').waitFor()
    return page
  },
  async 'update-notes'(stage) {
    stage.sandbox.control.offerUpdate()
    const { page } = await stage.desktop('nora')
    await page.locator('.whats-new').click()
    await page.locator('.release-notes li').first().waitFor()
    return page
  },
} satisfies Screens
