// Mistakes of newcomers at the sign-in: each is named, and can be corrected where the keyboard's focus is. Where the
// browser may store nothing, people still get in.
import type { BrowserContext, Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from '#e2e/journey.ts'
import { submit } from '#e2e/signIn.ts'

const says = (page: Page, text: string) => page.getByRole('alert').getByText(text).waitFor()
const hasFocus = (page: Page, id: string) => page.locator(`#${id}:focus`).waitFor()

test('a server that the program filled in goes with the typo; one that was typed stays', async ({
  stage,
}) => {
  const { page } = await stage.program()
  const server = page.locator('#host-input')
  await submit(page, 'nora@larkfeild.test', 'larkfield')
  await says(page, 'larkfeild.test is not responding.')
  await server.fill('pbx.nowhere.test')
  await page.locator('#email-input').fill('nora@larkfild.test')
  expect(await server.inputValue()).toBe('pbx.nowhere.test')

  await page.getByRole('button', { name: 'Single sign-on' }).click()
  await says(page, 'pbx.nowhere.test is not responding.')
  await page.getByRole('button', { name: 'Password', exact: true }).click()

  await server.fill('')
  await submit(page, 'nora@larkfild.test', 'larkfield')
  await expect.poll(() => server.inputValue()).toBe('larkfild.test')
  await page.getByRole('button', { name: 'Forgot your password?' }).click()
  await page.locator('#host').fill('')
  await page.locator('#email-reset').fill('nora@larkfild.test')
  await page.keyboard.press('Enter')
  await hasFocus(page, 'host')
  await page.keyboard.press('Escape')

  await submit(page, 'nora@larkfeld.test', 'larkfield')
  await expect.poll(() => server.inputValue()).toBe('larkfeld.test')
  await submit(page, 'nora@larkfield.test', 'larkfield')
  await page.waitForURL((url) => !url.pathname.startsWith('/login'))
})

test('a first password is told which rule it breaks', async ({ stage }) => {
  const page = await stage.visitor()
  await submit(page, 'finn@larkfield.test', 'larkfield')
  await page.locator('#newPasswordInput').pressSequentially('Weather.Station')
  await says(page, "A password can't contain “.”")
  await page.getByText('It needs a digit and a special character.').waitFor()
  await page.keyboard.type('-7')
  await page.locator('#retypedPasswordInput').fill('WeatherStation-8')
  await says(page, 'The two passwords differ.')
})

test('a wrong agent PIN after a single sign-on gets the keyboard, and its error follows the language', async ({
  stage,
}) => {
  const page = await stage.visitor()
  await page.getByRole('button', { name: 'Single sign-on' }).click()
  await page.getByRole('button', { name: /Larkfield ID/ }).click()
  await page.getByRole('button', { name: /Samuel/ }).click()
  await page.getByRole('button', { name: /Agent/ }).click()
  await page.locator('#agent-id-input').fill('2002')
  await page.locator('#agent-pin-input').fill('0')
  await page.getByRole('button', { name: 'Continue' }).click()
  await says(page, 'The agent PIN is wrong.')
  await hasFocus(page, 'agent-pin-input')
  await page.getByRole('combobox', { name: 'Language' }).click()
  await page.getByRole('option', { name: /Nederlands/ }).click()
  await says(page, 'De pincode van de agent is onjuist.')
  await page.locator('#agent-pin-input').fill('4712')
  await page.keyboard.press('Enter')
  await page.waitForURL((url) => !url.pathname.startsWith('/login'))
})

test('"Set it up now" leads to the portal, and the second factor works from then on', async ({ stage }) => {
  const page = await stage.visitor()
  await submit(page, 'thijs@larkfield.test', 'larkfield')
  const opened = page.context().waitForEvent('page')
  await page.getByRole('link', { name: 'Set it up now' }).click()
  const portal = await opened
  await portal.getByRole('button', { name: /Thijs/ }).click()
  await portal.getByText('It is set up.').waitFor()
  await submit(page, 'thijs@larkfield.test', 'larkfield')
  await hasFocus(page, 'code-input')
})

test('where a browser may store nothing, people still sign in, and guests come to a meeting', async ({
  stage,
}) => {
  const prepare = (context: BrowserContext) =>
    context.addInitScript(() => {
      for (const name of ['localStorage', 'sessionStorage'])
        Object.defineProperty(globalThis, name, {
          configurable: true,
          get: () => {
            throw new DOMException('Access is denied', 'SecurityError')
          },
        })
    })
  const { email, errors } = await stage.client('nora', { prepare })
  const name = 'Acceptance of pier 3'
  const { number } = stage.sandbox.control.meetings.schedule({ host: email, name, is_public: 1 })
  const guest = await stage.guest(number, 'Ann Example', { prepare })
  await guest.getByRole('button', { name: 'Join' }).click()
  await guest.getByRole('heading', { name }).waitFor()
  expect(errors).toEqual([])
})
