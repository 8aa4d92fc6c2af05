// What a user sees after signing in: the frame, the user menu and the notices.
import type { Screens } from '#e2e/screens.ts'

export default {
  home: async (stage, look) => (await stage.client('nora', look)).page,
  async 'user-menu'(stage, look) {
    const { page } = await stage.client('nora', look)
    await page.locator('.user-info-avatar').click()
    await page.getByRole('menu').waitFor()
    return page
  },
  async 'user-menu-custom-status'(stage, look) {
    const { page } = await stage.client('nora', look)
    await page.locator('.user-info-avatar').click()
    await page.locator('[role="menuitem"]:has(.lucide-pencil)').click()
    await page.getByRole('textbox', { name: 'Message' }).fill('At the harbour until three')
    return page
  },
  async 'system-notice'(stage, look) {
    stage.sandbox.control.configure({ loginNotice: { display_message_code: 2 } })
    const { page } = await stage.client('nora', look)
    await page.locator('.notices .notice').waitFor()
    return page
  },
  async 'update-alert'(stage, look) {
    stage.sandbox.control.offerUpdate({ deadline: Math.round(Date.now() / 1000) + 3 * 24 * 3600 })
    const { page } = await stage.desktop('nora', look)
    await page.locator('.update-alert').waitFor()
    return page
  },
  async 'update-notes'(stage, look) {
    stage.sandbox.control.offerUpdate()
    const { page } = await stage.desktop('nora', look)
    await page.locator('.whats-new').click()
    await page.locator('.release-notes li').first().waitFor()
    return page
  },
} satisfies Screens
