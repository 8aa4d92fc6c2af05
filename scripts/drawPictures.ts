// `npx node scripts/drawPictures.ts` draws the pictures of the tray and of its menu. The desktop takes only PNG files,
// so these are kept beside their source, which is here.
import { globSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '#electron-local/browser.ts'

const root = join(import.meta.dirname, '..')

const inks = { light: '#ffffff', dark: '#1a1e24' }
const [green, amber, red, blue, grey] = ['#2aa561', '#d68f0a', '#e0473c', '#3b7fe6', '#838c97']

/** Each state has a shape of its own, 12 units wide. */
const disc = 'M6 0a6 6 0 1 0 0 12A6 6 0 0 0 6 0Z'
const mark = (colour: string, path: string) => `<path fill="${colour}" fill-rule="evenodd" d="${path}"/>`
const bar = `${disc}M3.3 5a1 1 0 0 0 0 2h5.4a1 1 0 0 0 0-2Z`
const marks = {
  online: mark(green, `${disc}M8.3 3.6 5.3 6.7 3.8 5.2 2.7 6.3 5.3 8.9 9.4 4.7Z`),
  busy: mark(red, disc),
  dnd: mark(red, bar),
  away: mark(amber, `${disc}M5.2 2.6v3.9l2.7 2 .9-1.2-2.1-1.55V2.6Z`),
  offline: mark(grey, `${disc}M6 1.8a4.2 4.2 0 1 0 0 8.4 4.2 4.2 0 0 0 0-8.4Z`),
  notification: mark(blue, 'M6 0a6 6 0 0 0-5.3 8.8L0 12l3.2-.7A6 6 0 1 0 6 0Z'),
}

const dots = [
  [4, 4],
  [4, 7.5],
  [7.5, 11],
  [11, 7.5],
  [11, 4],
].map(([x, y]) => `<circle cx="${x}" cy="${y}" r="1.3"/>`)

/** The stroke of another brand's logo, which is 24 units wide. */
function signOf(logo: string): string {
  const stroke = /<path[^>]+>/.exec(readFileSync(join(root, logo), 'utf8'))?.[0] ?? ''
  return `<g transform="scale(${15 / 24})">${stroke.replace('#fff', 'black')}</g>`
}

const signs = new Map([
  ['varnok', dots.join('')],
  ['trovanic', signOf('ui/public/trovanic.svg')],
])
for (const logo of globSync('ui/public/brands/*.svg', { cwd: root, exclude: ['**/meeting.svg'] }))
  signs.set(basename(logo, '.svg'), signOf(logo))

/** The logo, with the mark cut into its corner. */
const trayIcon = (sign: string, ink: string, corner: string, opacity: number) => `
  <mask id="logo">
    <rect width="15" height="15" rx="3.75" fill="white"/>${sign}<circle cx="12.5" cy="12.5" r="4.4"/>
  </mask>
  <rect width="16" height="16" fill="${ink}" opacity="${opacity}" mask="url(#logo)"/>
  <g transform="translate(9 9) scale(${7 / 12})">${corner}</g>`

const menuIcon = (shape: string) => `<g transform="translate(2 2)">${shape}</g>`

const menuIcons = {
  online_im_borderless: marks.online,
  busy_im_borderless: marks.busy,
  dnd_: marks.dnd,
  afk_borderless: marks.away,
  custom_status_icon: marks.notification,
  presence_modal_icon: marks.notification,
  phone_DND_white2: mark(inks.light, bar),
  phone_DND_black2: mark(inks.dark, bar),
}

const pictures = new Map<string, string>()
for (const [brand, sign] of signs)
  for (const [theme, ink] of Object.entries(inks))
    for (const [state, corner] of Object.entries(marks)) {
      const icon = trayIcon(
        sign,
        state === 'notification' ? blue : ink,
        corner,
        state === 'offline' ? 0.55 : 1,
      )
      pictures.set(`resources/${brand}/app/tray/${theme}/16/${state}`, icon)
    }
for (const [name, shape] of Object.entries(menuIcons))
  pictures.set(`ui/public/presence_tray_icons/${name}`, menuIcon(shape))

const browser = await chromium.launch({ executablePath: findBrowser() ?? '' })
for (const [ending, size] of Object.entries({ '.png': 16, '@2x.png': 32 })) {
  const page = await browser.newPage({ viewport: { width: size, height: size } })
  for (const [path, drawing] of pictures) {
    await page.setContent(`<svg viewBox="0 0 16 16" style="position: fixed; inset: 0">${drawing}</svg>`)
    await page.screenshot({ path: join(root, path + ending), omitBackground: true })
  }
}
await browser.close()
