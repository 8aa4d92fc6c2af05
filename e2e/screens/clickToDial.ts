// The page that a link of the PBX opens.
import type { Screens } from '#e2e/screens.ts'

export default {
  async 'click-to-dial-question'(stage) {
    const page = await stage.visitor()
    await page.goto('/click-to-dial.html?fwdnum=0012025550147')
    await page.getByRole('heading').waitFor()
    return page
  },
  async 'click-to-dial'(stage) {
    const page = await stage.visitor()
    await page.goto('/click-to-dial.html?fwdnum=pauserec')
    await page.getByRole('heading').waitFor()
    return page
  },
} satisfies Screens
