// The steps of the sign-in.
import type { Screen, Screens } from '#e2e/screens.ts'
import { signOut, submit } from '#e2e/signIn.ts'

/** Sends the form for a person whom the PBX asks for more, and waits for that view. */
const asPerson =
  (mailbox: string, view: string): Screen =>
  async (stage) => {
    const { page } = await stage.program()
    const { email, password } = stage.account(mailbox)
    await submit(page, email, password)
    await page.locator(view).first().waitFor()
    return page
  }

export default {
  async 'sign-in'(stage) {
    const { page } = await stage.program()
    await page.locator('#email-input').waitFor()
    return page
  },
  'second-factor': asPerson('ingrid', '#code-input'),
  'choose-edition': asPerson('samuel', '.choose-edition-button'),
  'first-password': asPerson('finn', '#newPasswordInput'),
  async 'forgotten-password'(stage) {
    const { page } = await stage.program()
    await page.locator('.auth-form > .link').click()
    await page.locator('#email-reset').waitFor()
    return page
  },
  async 'saved-account'(stage) {
    // This account has the longest name.
    const { page } = await stage.program()
    const { email, password } = stage.account('maria.jose')
    await page.getByText('Save this account').click()
    await submit(page, email, password)
    await signOut(page)
    await page.locator('.account-details').waitFor()
    return page
  },
  async 'sign-in-refused'(stage) {
    const page = await stage.visitor()
    await submit(page, stage.account('nora').email, 'not her password')
    await page.getByText('Wrong e-mail or password').waitFor()
    return page
  },
  async 'single-sign-on'(stage) {
    const { page } = await stage.program()
    await page.getByRole('button', { name: 'Single sign-on' }).click()
    await page.locator('#host-input').fill('pbx.larkfield.test')
    await page.getByRole('button', { name: /Larkfield ID/ }).waitFor()
    return page
  },
} satisfies Screens
