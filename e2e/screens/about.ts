// About and feedback, in the main window and in windows of their own.
import { join } from 'node:path'
import { openAboutWindow, openFeedbackWindow, openFullForm, openHelp } from '#e2e/about/steps.ts'
import type { Screen, Screens } from '#e2e/screens.ts'

const demoFile = (name: string) => join(import.meta.dirname, '../../sandbox/files/demo', name)

const about: Screen = async (stage) => {
  const { page } = await stage.client('nora')
  await openHelp(page, 'About')
  await page.getByText('User Agent').waitFor()
  return page
}

export default {
  about,
  async 'about-window'(stage) {
    const page = await openAboutWindow(await stage.desktop('nora'))
    await page.getByText('Proxy Commit').waitFor()
    return page
  },
  async licences(stage) {
    const page = await about(stage)
    await page.locator('.about-view [aria-haspopup=dialog]').click()
    await page.getByRole('table').waitFor()
    return page
  },
  async feedback(stage) {
    const { page } = await stage.client('nora')
    await openHelp(page, 'Feedback')
    await page.locator('.feedback textarea').fill('The ring tone plays twice when my headset wakes up.')
    return page
  },
  async 'feedback-window'(stage) {
    const page = await openFeedbackWindow(await stage.desktop('nora'))
    await page.getByRole('textbox').waitFor()
    return page
  },
  async 'feedback-full'(stage) {
    const page = await openFullForm(stage)
    await page.locator('.uploader input').setInputFiles(['pier.jpg', 'pier.webm', 'report.pdf'].map(demoFile))
    await page.locator('.uploader').scrollIntoViewIfNeeded()
    return page
  },
} satisfies Screens
