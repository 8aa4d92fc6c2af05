// What a user sees after signing in: the frame and the user menu.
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
    await page.getByRole('textbox').fill('At the harbour until three')
    return page
  },
} satisfies Screens
