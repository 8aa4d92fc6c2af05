// What stands beside the main window: tray, presence pop-up, call stack and toasts.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { violations } from '#e2e/axe.ts'
import type { Program } from '#e2e/program.ts'
import { signIn, signOut } from '#e2e/signIn.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import type { SeenItem } from '#electron-local/control.ts'

const slow = { timeout: 10_000 }
let stage: Stage
let program: Program

beforeAll(async () => {
  stage = await Stage.open()
  program = await stage.program()
})
afterAll(async () => {
  await stage.close()
  await closeSharedBrowser()
})

const labels = (items: SeenItem[]): string[] =>
  items.flatMap(({ label, items: inner = [] }) => [...(label ? [label] : []), ...labels(inner)])
const trayLabels = async () => labels(await program.desktop.readMenu('tray'))
const trayPicture = async () => (await program.desktop.readTray()).picture
const pagesOf = (path: string): Page[] =>
  program.browser.contexts().flatMap((context) => context.pages().filter((page) => page.url().endsWith(path)))

test('signed out, the tray is offline and offers only to quit', async () => {
  expect(await program.desktop.readTray()).toMatchObject({ picture: 'offline', toolTip: 'Varnok Zave' })
  expect(await trayLabels()).toEqual(['No notifications', 'Quit'])
  await signIn(program.page, { accounts: [stage.account('nora')] })
  await expect.poll(trayPicture, slow).not.toBe('offline')
})

test('toasts stack upward, slide down when one goes, and an id is there once', async () => {
  const { page, desktop } = program
  const show = (id: string, title: string, body = '') =>
    page.evaluate(
      (toast) =>
        window.desktopAPI?.showNotification(toast.title, toast, {
          appName: 'Varnok',
          settingsTitle: 'Settings',
        }),
      { id, title, body },
    )
  const tops = async () => (await desktop.readWindows('notification')).map(({ bounds }) => bounds.y)
  await show('a', 'Oldest')
  await show('b', 'Middle', '<b>as text</b>')
  await show('c', 'Newest')
  await expect.poll(tops, slow).toEqual([983, 873, 778])

  const oldest = await program.window('notification')
  await oldest.getByText('Oldest').waitFor()
  expect(await violations(oldest)).toEqual([])
  await oldest.getByRole('button', { name: 'Close' }).click()
  await expect.poll(tops, slow).toEqual([970, 875])

  await show('c', 'Newer still')
  await page.evaluate(() => window.desktopAPI?.closeNotification('c'))
  await expect.poll(() => pagesOf('/notification.html'), slow).toHaveLength(1)

  const clicked = page.evaluate(
    () => new Promise((heard) => window.desktopAPI?.onNotificationClicked('b', heard)),
  )
  await pagesOf('/notification.html')[0]!.getByRole('button', { name: '<b>as text</b>' }).click()
  expect(await clicked).toBe('b')
  await expect.poll(tops, slow).toEqual([])
})

test('a custom status from the tray reaches a colleague; cancelling changes nothing', async () => {
  const { desktop } = program
  const colleague = await stage.visitor()
  const heard: string[] = []
  colleague.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => heard.push(String(payload))),
  )
  await colleague.reload()
  await signIn(colleague, { accounts: [stage.account('tomasz')] })
  const ticked = async () =>
    (await desktop.readMenu('tray')).flatMap(({ items = [] }) => items).find(({ checked }) => checked)?.label

  await desktop.click('tray', 'Presence', 'Busy')
  const busy = await program.window('presence')
  await busy.getByText('Show status "Busy" for').waitFor()
  await busy.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => pagesOf('/presence.html'), slow).toEqual([])
  expect(await ticked()).toBe('Available')

  await desktop.click('tray', 'Presence', 'Custom status...')
  const custom = await program.window('presence')
  await custom.getByRole('combobox', { name: 'Show status' }).click()
  await custom.getByRole('option', { name: '1 hour' }).click()
  await custom.getByLabel('Message').fill('At the harbour')
  expect(await violations(custom)).toEqual([])
  await custom.keyboard.down('Enter')
  await expect.poll(() => heard.join(), slow).toContain('At the harbour')
})

test('after signing out the tray knows no name', async () => {
  await signOut(program.page)
  await expect.poll(trayLabels, slow).toEqual(['No notifications', 'Quit'])
  expect(await trayPicture()).toBe('offline')
})
