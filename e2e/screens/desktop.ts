// The host's small windows: a toast, the presence pop-up, an invitation and the end-user agreement.
import type { Screens } from '#e2e/screens.ts'

const AGREEMENT = `**1. What you may do**\n\nYou may use this program on the computers of your company.${"\n\nThe program is licensed, not sold. It comes as it is, and calls to emergency services depend on your company's telephone system.".repeat(8)}`

export default {
  async agreement(stage) {
    const { page } = await stage.program({ env: { BRAND_EULA: AGREEMENT }, firstWindow: 'eula' })
    await page.getByText('What you may do').waitFor()
    return page
  },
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
  async 'presence-pop-up'(stage) {
    const nora = await stage.desktop('nora')
    await nora.desktop.click('tray', 'Presence', 'Custom status...')
    const page = await nora.window('presence')
    await page.getByRole('textbox').fill('At the harbour until three')
    return page
  },
  async 'meeting-invitation'(stage) {
    const program = await stage.program()
    await program.page.evaluate(() =>
      window.desktopAPI?.openMeetingInviteWindow('10:30', 'Tomasz Wiśniewski', '4711'),
    )
    const page = await program.window('meetingInvite')
    await page.getByText('Tomasz Wiśniewski').waitFor()
    return page
  },
} satisfies Screens
