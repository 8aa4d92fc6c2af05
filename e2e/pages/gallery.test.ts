// The component kit in a real browser: readable by everyone in every theme, and usable by keyboard alone.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { build, preview, type Plugin, type PreviewServer } from 'vite'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { violations } from '#e2e/axe.ts'
import { browserForPages, THRIFT } from '#e2e/browser.ts'
import { firstCells, header, loaded, openFilter, popover, table } from '#e2e/contacts/tables.ts'

const root = join(import.meta.dirname, '../..')
const outDir = mkdtempSync(join(tmpdir(), 'varnok-gallery-'))

let server: PreviewServer
let browser: Browser
let page: Page
const errors: string[] = []
const SIZE = { width: 1100, height: 800 }

beforeAll(async () => {
  const options = {
    configFile: join(root, 'vite.config.ts'),
    mode: 'development',
    logLevel: 'error',
  } as const
  const input = join(root, 'ui/gallery.html')
  // The page is set as the only input here. As one of the options it would be added to the other pages.
  const onlyGallery: Plugin = { name: 'only-gallery', options: (given) => ({ ...given, input }) }
  await build({ ...options, plugins: [onlyGallery], build: { outDir, minify: false } })
  server = await preview({ ...options, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  browser = await chromium.launch({ executablePath: browserForPages(), args: THRIFT })
  page = await browser.newPage({ viewport: SIZE })
  page.on('pageerror', ({ message }) => errors.push(message))
  await page.goto(`${server.resolvedUrls?.local[0] ?? ''}gallery.html`)
})

afterAll(async () => {
  await browser.close()
  await server.close()
  rmSync(outDir, { recursive: true, force: true })
})

// Every test leaves the page with all layers closed, so the page is loaded only once.
afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') await page.reload()
  expect(errors.splice(0)).toEqual([])
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const focused = () => page.evaluate(() => document.activeElement?.textContent.trim() ?? '')
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}

test('the Tab key reaches every control, and each can be seen', async () => {
  const seen = new Set<string>()
  for (let presses = 0; presses < 300; presses++) {
    await press('Tab')
    const stop = await page.evaluate(() => {
      const element = document.activeElement
      if (!element || element === document.body) return null
      const { top, bottom, left, right, width } = element.getBoundingClientRect()
      const isInView = top < innerHeight && bottom > 0 && left < innerWidth && right > 0 && width > 0
      return { name: element.outerHTML.slice(0, 300), isInView }
    })
    if (!stop) break
    expect(stop).toMatchObject({ isInView: true })
    seen.add(stop.name)
  }
  expect(seen.size).toBeGreaterThan(60)
})

test.each(['Light', 'Dark', 'Navy Blue'])('everyone can read and use it in the theme %s', async (theme) => {
  await page.getByRole('combobox', { name: 'Theme' }).click()
  await page.getByRole('option', { name: theme }).click()
  await page.getByRole('listbox').waitFor({ state: 'detached' })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  expect(await violations(page, '#appbody')).toEqual([])

  await button('Actions').click()
  await page.getByRole('menuitem', { name: 'Call with' }).click()
  await page.getByRole('menuitem', { name: 'Desk phone' }).waitFor()
  expect(await violations(page, '[role="menu"]')).toEqual([])
  await press('Escape', 'Escape')

  await button('error').click()
  await page.getByText('The server does not answer.').waitFor()
  await button('Not to be asked again').click()
  await page.getByRole('dialog').waitFor()
  expect(await violations(page, '[role="dialog"], [data-sonner-toast]')).toEqual([])
  await press('Escape')
  // The notices are closed, since the next test shows the same one.
  const notices = page.locator('[data-sonner-toast]')
  await notices
    .locator('button')
    .evaluateAll((all: HTMLElement[]) => all.forEach((dismiss) => dismiss.click()))
  await notices.waitFor({ state: 'detached' })
  await page.emulateMedia({ reducedMotion: null })
})

test('a menu is driven by keys, and Escape closes one layer at a time', async () => {
  await button('Actions').focus()
  await press('Enter', 'ArrowUp')
  expect(await focused()).toBe('Delete…')
  await press('ArrowDown', 'ArrowDown')
  // The disabled item between them is passed over.
  expect(await focused()).toBe('Call with')
  await press('ArrowRight', 'ArrowDown', 'ArrowRight')
  expect(await focused()).toBe('Private')
  await press('Escape')
  expect(await focused()).toBe('Mobile')
  await press('ArrowLeft')
  expect(await focused()).toBe('Call with')
  await press('d')
  expect(await focused()).toBe('Delete…')
  await press('Escape')
  expect(await focused()).toBe('Actions')
  await page.getByRole('menu').waitFor({ state: 'detached' })
})

test('Tab leaves a menu by way of the buttons below it, and the keyboard goes on where it opened', async () => {
  await button('Access codes').focus()
  // The keys are pressed before the rows of so long a menu are there.
  await press('Enter', 'ArrowDown')
  await expect.poll(focused).toBe('Code 2')
  await press('Tab')
  expect(await focused()).toBe('Done')
  await press('Tab')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  expect(await focused()).toBe('Access codes')

  await button('Actions').focus()
  await press('Enter', 'ArrowDown', 'ArrowRight', 'Tab')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  expect(await focused()).toBe('Actions')
})

test('after a choice that leads nowhere else the Tab key goes on from the menu', async () => {
  await button('Actions').focus()
  await press('Enter', 'Enter')
  await page.getByText('Opened', { exact: true }).waitFor()
  await page.getByRole('menu').waitFor({ state: 'detached' })
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true)
  await press('Tab')
  expect(await focused()).toBe('Headset')
})

test('a choice that opens a dialog leaves the dialog untouched by the same press', async () => {
  await button('Actions').focus()
  await press('Space', 'End', 'Space')
  await page.getByRole('dialog', { name: 'Delete the conversation?' }).waitFor()
  await expect.poll(focused).toBe('Cancel')
  await press('Tab', 'Tab', 'Shift+Tab')
  expect(await focused()).toBe('Delete')
  await page.getByRole('dialog').click({ position: { x: 5, y: 5 } })
  await press('Shift+Tab')
  expect(await focused()).toBe('Delete')
  await press('Enter')
  await page.getByText('Deleted').waitFor()
  await expect.poll(focused).toBe('Actions')
})

test('of two dialogs the upper one answers Escape, and the keyboard goes on in the lower', async () => {
  await button('md').focus()
  await press('Enter')
  await button('Ask').focus()
  await press('Enter')
  await page.getByRole('dialog', { name: 'Leave the meeting?' }).waitFor()
  await press('Escape')
  await page.getByRole('dialog', { name: 'Leave the meeting?' }).waitFor({ state: 'detached' })
  expect(await focused()).toBe('Ask')
  await press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(await focused()).toBe('md')
})

test('a menu begins at its current choice and closes the other; a click elsewhere takes the focus along', async () => {
  await button('Actions').click()
  await expect.poll(focused).toBe('Open')
  await button('Headset').click()
  await expect.poll(focused).toBe('Headset')
  await press('ArrowDown')
  expect(await focused()).toBe('Speakers')
  await page.getByRole('menuitem', { name: 'Open' }).waitFor({ state: 'detached' })
  // Choosing an item of this menu doesn't close it.
  await page.getByRole('menuitem', { name: 'Speakers' }).click()
  await page.getByRole('searchbox', { name: 'With a border' }).click()
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await page.keyboard.type('nora')
  expect(await page.getByRole('searchbox', { name: 'With a border' }).inputValue()).toBe('nora')
})

test('a submenu that opens under the pointer stays while the pointer goes into it', async () => {
  await button('Actions').click()
  const entry = page.getByRole('menuitem', { name: 'On hover' })
  const item = page.getByRole('menuitem', { name: 'Another' })
  await entry.hover()
  await item.waitFor()
  const first = (await page.getByRole('menuitem', { name: 'Opened by the pointer' }).boundingBox())!
  await page.mouse.move(first.x + 10, first.y + 10, { steps: 10 })
  await page.waitForTimeout(50)
  expect(await item.isVisible()).toBe(true)
  await page.mouse.move(5, 5)
  await item.waitFor({ state: 'detached' })
  expect(await entry.isVisible()).toBe(true)
  await press('ArrowDown')
  expect(await focused()).toBe('Open')
})

test.each([
  ['select', '[aria-label="Extension"]', '[aria-label="Day"]', 'option', 'Extension 10999'],
  ['menu', 'button:has-text("Access codes")', 'button:has-text("Actions")', 'menuitem', 'Code 10000'],
] as const)('a %s of 10,000 rows opens within 100 ms', async (_kind, long, short, role, last) => {
  const row = page.getByRole(role)
  /** Takes the shortest of a few times, since the machine may be busy. */
  const timeToOpen = async (opener: string) => {
    const times: number[] = []
    for (let tries = 0; tries < 5; tries++) {
      const time = await page.locator(opener).evaluate(async (element: HTMLElement, rowRole) => {
        const start = performance.now()
        element.click()
        while (!document.querySelector(`[role="${rowRole}"]`)) await new Promise(requestAnimationFrame)
        return performance.now() - start
      }, role)
      times.push(time)
      await press('Escape')
      await row.first().waitFor({ state: 'detached' })
    }
    return Math.min(...times)
  }
  // The long list is compared with a list of five, which a busy machine slows down as well. The median leaves out a
  // comparison during which the machine became busy.
  const differences: number[] = []
  for (let tries = 0; tries < 3; tries++)
    differences.push((await timeToOpen(long)) - (await timeToOpen(short)))
  const [, median] = differences.toSorted((one, other) => one - other)
  expect(median).toBeLessThan(100)

  await page.locator(long).click()
  await row.first().waitFor()
  await press('End')
  await page.getByRole(role, { name: last }).waitFor()
})

test('at twice the size nothing is cut off or out of reach', async () => {
  await page.setViewportSize({ width: 550, height: 400 })
  const isWide = await page.locator('main').evaluate((main) => main.scrollWidth > main.clientWidth)
  expect(isWide).toBe(false)
  await button('lg').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await button('Actions').click()
  await page.getByRole('menuitem', { name: 'Delete…' }).click()
  await button('Cancel').last().click()
  await page.setViewportSize(SIZE)
})

test('several are chosen from a searched list by keys, and what is fixed stays', async () => {
  const field = page.getByRole('combobox', { name: 'Departments', exact: true })
  await field.focus()
  await page.keyboard.type('lab')
  await page.getByRole('option', { name: 'Laboratory' }).waitFor()
  await press('Enter')
  await button('Remove Laboratory').waitFor()
  expect(await field.inputValue()).toBe('')
  await press('Escape', 'Backspace', 'Backspace')
  await button('Remove Laboratory').waitFor({ state: 'detached' })
  // The last one left is a closed department, which nobody can take away.
  await button('Remove Sales').waitFor()
})

test('a search that ends in a choice can be read, and takes the choice by keys', async () => {
  const field = page.getByRole('combobox', { name: 'Choose a queue' })
  await field.focus()
  expect(await violations(page, '[role="listbox"]')).toEqual([])
  await page.keyboard.type('port')
  await press('ArrowDown', 'Enter')
  expect(await field.inputValue()).toBe('Export')
  await field.fill('')
  await press('Escape')
})

test('a text that is cut off can be read under the pointer, one that fits stays quiet', async () => {
  const text = page.getByText('Dieser Text ist länger als der Platz').first()
  await text.hover()
  await page.getByRole('tooltip', { name: 'zeigt sich ganz unter dem Zeiger' }).waitFor()
  await text.evaluate((element) => (element.style.width = '900px'))
  await page.mouse.move(5, 5)
  await text.hover()
  await page.waitForTimeout(700)
  expect(await page.getByRole('tooltip').count()).toBe(0)

  // A cut Arabic name shows its beginning, too, which is at the right.
  const isBegun = await text.evaluate((element) => {
    element.style.width = '90px'
    element.textContent = 'عبد الرحمن بن محمد الخطيب'
    const whole = document.createRange()
    whole.selectNodeContents(element)
    return whole.getBoundingClientRect().right <= element.getBoundingClientRect().right
  })
  expect(isBegun).toBe(true)
})

test('a notice that still shows is not shown twice', async () => {
  // All clicks come at once. On a busy machine the first notice could otherwise be over before the last click.
  await button('error').evaluate((own: HTMLElement) => {
    for (let clicks = 0; clicks < 3; clicks++) own.click()
  })
  const notice = page.getByText('The server does not answer.')
  await notice.waitFor()
  expect(await notice.count()).toBe(1)
  await notice.waitFor({ state: 'detached' })
  await button('error').click()
  await notice.waitFor()
})

test('a splitter is dragged, maximises on a double-click, and comes and goes with its pane', async () => {
  const sizes = page.locator('#Panes output')
  const splitter = page.locator('.resizable-panes-splitter')
  await splitter.last().scrollIntoViewIfNeeded()
  const { x, y } = (await splitter.first().boundingBox())!
  await page.mouse.move(x + 50, y)
  await page.mouse.down()
  await page.mouse.move(x + 50, y - 200, { steps: 4 })
  await page.mouse.up()
  await expect.poll(() => sizes.textContent()).toBe('10 / 50 / 40')
  await splitter.first().dblclick()
  await expect.poll(() => sizes.textContent()).toBe('10 / 80 / 10')
  await button('Remove the third').click()
  await expect.poll(() => sizes.textContent()).toBe('50 / 50')
  expect(await splitter.count()).toBe(1)
})

test('a row is opened by a click or a key, but not by its own commands', async () => {
  const list = page.locator('#Lists .sheet').first()
  const open = () => list.locator('[aria-current]').innerText()
  await list.getByText('Sevilla wants').click()
  expect(await open()).toContain('María')
  await page.mouse.move(5, 5)
  await press('ArrowDown', 'Enter')
  expect(await open()).toBe('Amara Okonkwo')
  await press('Home', 'Tab')
  const command = button('Call Lê Thị Ánh Nguyệt')
  expect(
    await command.evaluate((own) => own.matches(':focus') && own.checkVisibility({ opacityProperty: true })),
  ).toBe(true)
  await press('Enter')
  await command.click()
  expect(await open()).toBe('Amara Okonkwo')
})

test('in a long list the arrows go on past the view, Tab leaves, and a row that moves keeps the focus', async () => {
  const list = page.locator('#Lists .records')
  const focusedRow = () => list.locator('.list-row:focus-within .row-name').allInnerTexts()
  await button('Caller 1').focus()
  for (let row = 2; row <= 20; row++) {
    await button(`Caller ${row}`).waitFor()
    await press('ArrowDown')
  }
  expect(await focusedRow()).toEqual(['Caller 20'])
  expect(await list.locator('.list-row').count()).toBeLessThan(20)
  expect(await list.evaluate(({ scrollHeight }) => scrollHeight)).toBe(10_000 * 60)

  await press('Tab', 'Enter')
  await list.locator('[data-index="9999"]').getByText('Caller 20').waitFor()
  expect(await focusedRow()).toEqual(['Caller 20'])

  await button('Caller 19').focus()
  await press('Tab', 'Tab')
  expect(await focusedRow()).toEqual([])
})

test('a box is sized by drag and by keys, within its limits', async () => {
  const handle = page.getByRole('separator', { name: 'Width of the list' })
  await handle.hover()
  await page.mouse.down()
  await page.mouse.move(1000, 5, { steps: 3 })
  expect(await handle.getAttribute('aria-valuenow')).toBe('300')
  // Only the end of a drag is reported.
  await page.getByText('200 wide').waitFor()
  await page.mouse.up()
  await page.getByText('300 wide').waitFor()
  await handle.press('ArrowLeft')
  await page.getByText('284 wide').waitFor()
  await page.getByRole('separator', { name: 'Height of the drawer' }).press('ArrowUp')
  await page.getByText('96 high').waitFor()
})

test('a field says its error until it is mended, and choices, sliders and tabs follow the arrows', async () => {
  const number = page.getByRole('textbox', { name: 'Number' })
  const remark = () =>
    number.evaluate((field) => [field.ariaInvalid, field.ariaDescribedByElements?.[0]?.textContent])
  expect(await remark()).toEqual(['true', 'A number is needed.'])
  await number.fill('201')
  expect(await remark()).toEqual([null, undefined])

  await page.getByRole('radio', { name: 'All devices' }).press('ArrowDown')
  expect(await page.getByRole('radio', { name: 'Desk only' }).isChecked()).toBe(true)
  await page.getByRole('slider', { name: 'Volume', exact: true }).press('ArrowRight')
  expect(await page.getByRole('slider', { name: 'Ringing' }).inputValue()).toBe('41')
  await page.getByRole('button', { name: 'Call history' }).press('ArrowRight')
  await press('Enter')
  expect(await page.locator('button.section-tab[aria-current]').innerText()).toContain('Voicemails')
})

test('in a narrow window a question does not cover the notices, also of the same moment', async () => {
  await page.setViewportSize({ width: 1000, height: 800 })
  await page.locator('#Feedback button').evaluateAll((buttons: HTMLElement[]) => {
    for (const name of ['question', 'warning'])
      buttons.find(({ textContent }) => textContent.trim() === name)?.click()
  })
  const boxOf = async (text: string) =>
    (await page.locator('[data-sonner-toast]', { hasText: text }).boundingBox())!
  const gap = async () => {
    const notice = await boxOf('The line is poor.')
    return (await boxOf('Meeting invitation')).y - (notice.y + notice.height)
  }
  await expect.poll(gap).toBe(8)
  await button('Join').click()
  await page.setViewportSize(SIZE)
})

test('a table is filtered by keys with each editor, and its pager follows', async () => {
  const summary = () => table(page).locator('.summary').innerText()
  const filter = async (column: string, keys: string[], total: number) => {
    await openFilter(page, column)
    expect(await violations(page, '.filter-popover')).toEqual([])
    await press(...keys)
    await expect.poll(summary).toBe(`${Math.min(total, 1)} - ${Math.min(total, 10)} of ${total}`)
  }
  await button('Page 3').press('Enter')
  for (const column of ['name', 'queue', 'channels', 'state', 'messages', 'waited', 'opened']) {
    await openFilter(page, column)
    await press('Escape')
    await popover(page).waitFor({ state: 'detached' })
  }
  expect(await summary()).toBe('21 - 30 of 5000')
  await filter('messages', ['-', '4', 'Tab', 'Tab', 'ArrowDown', 'Enter'], 4)
  expect(await firstCells(page)()).toHaveLength(4)
  await button('Remove the filter Messages: < 4').press('Enter')

  await filter('queue', ['s', 'u', 'Tab', 'Tab', 'Space', 'Tab', 'Tab', 'Enter'], 1000)
  await filter('state', ['Tab', 'Space', 'Enter'], 333)
  await filter('channels', ['Space', 'ArrowDown', 'Space', 'Tab', 'Tab', 'ArrowDown', 'Enter'], 96)
  await filter('name', ['O', 'k', 'o', 'Escape', 'n', 'g', 'Enter'], 48)
  await button('Clear all filters').press('Enter')
  await filter('waited', ['9', 'Tab', 'Tab', 'ArrowUp', 'Enter'], 0)
  await button('Remove the filter Waiting: = 09:00').press('Enter')

  await openFilter(page, 'opened')
  await popover(page).locator('.dp--today').locator('xpath=ancestor::*[@role="gridcell"]').press('Enter')
  await button('Apply').and(page.locator(':enabled')).waitFor()
  await press('Tab', 'Tab', 'Enter')
  await expect.poll(summary).toBe('1 - 10 of 100')
  await page.getByRole('combobox', { name: 'Rows per page' }).focus()
  await press('Enter', 'ArrowDown', 'Enter')
  await expect.poll(summary).toBe('1 - 20 of 100')

  await press('Control+ArrowRight')
  await header(page, 'queue').waitFor({ state: 'detached' })
  await loaded(page)
  expect(await table(page).locator('output').innerText()).toBe('Requests: 1')
  await press('Control+ArrowRight')
  expect(await summary()).toBe('1 - 20 of 100')
})

test('a calendar that opens leads the keyboard in, but nobody away who has gone on', async () => {
  await openFilter(page, 'opened')
  await popover(page).locator('button:focus').waitFor()
  await press('ArrowDown')
  expect(await popover(page).locator('[role="gridcell"]:focus').count()).toBe(1)
  await press('Escape')

  // The page is so busy that no frame comes before the user has chosen a day.
  const frames = await page.evaluateHandle(() => {
    const held: FrameRequestCallback[] = []
    const request = requestAnimationFrame
    window.requestAnimationFrame = (callback) => held.push(callback)
    return { held, request }
  })
  await openFilter(page, 'opened')
  await popover(page).locator('[role="gridcell"]:has(.dp--today)').press('Enter')
  await button('Apply').and(page.locator(':enabled')).waitFor()
  await press('Tab')
  await frames.evaluate(async ({ held, request }) => {
    window.requestAnimationFrame = request
    for (const callback of held) callback(performance.now())
    for (let next = 0; next < 3; next++) await new Promise(requestAnimationFrame)
  })
  expect(await focused()).toBe('Clear')
  await press('Escape')
})
