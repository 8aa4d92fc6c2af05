// The host's small windows: a toast, the presence pop-up and the end-user agreement.
import type { Screens } from '#e2e/screens.ts'

export default {
  async toast(stage) {
    const program = await stage.program()
    await program.page.evaluate(() =>
      window.desktopAPI?.showNotification(
        'Tomasz Wiśniewski',
        {
          body: 'Does the crane alarm use the new limit, or is it still on the one from May?',
          icon: '/logo.svg',
        },
        { appName: 'Varnok Zave', settingsTitle: 'Notification settings' },
      ),
    )
    const page = await program.window('notification')
    await page.locator('[data-icon=ellipsis] *').first().waitFor()
    return page
  },
  async 'presence-pop-up'(stage, look) {
    const nora = await stage.desktop('nora', look)
    await nora.desktop.click('tray', 'Presence', 'Custom status...')
    const page = await nora.window('presence')
    await page.getByRole('textbox').fill('At the harbour until three')
    return page
  },
} satisfies Screens
