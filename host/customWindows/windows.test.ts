// The windows beside the main one, as far as the host decides about them.
import { setImmediate } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { aboutWindowManager } from '#host/customWindows/about.ts'
import { closeDashboardWindows, createDashboardWindow } from '#host/customWindows/dashboards.ts'
import { EulaManager, formatEulaContent } from '#host/customWindows/eula.ts'
import { app, dialog, displays, windows } from '#host/customWindows/testing/electron.ts'
import { build } from '#host/brand/build.ts'
import type { AboutRequestPayload } from '#host/types/windows.ts'

vi.mock('electron', () => import('#host/customWindows/testing/electron.ts'))

afterEach(() => {
  // The fake Electron collects its windows in this shared array; emptying it makes windows[0] the
  // first window of the next test.
  windows.length = 0
  vi.useRealTimers()
})

// A single line break becomes a space unless a list mark such as "1.", "•" or "(c)" follows. The
// last case guards against "$&" in the text being taken for a replacement pattern, which would
// insert the matched text again.
test.each([
  ['one **two\nthree** four\n\nfive\n1. six\nseven', 'one <b>two three</b> four<br><br>five<br>1. six seven'],
  ['saved\r\n\r\non Windows', 'saved<br><br>on Windows'],
  ['a\n  • b\n(c)', 'a<br>  • b<br>(c)'],
  ['<script>\n**$&**', '&#60;script&#62; <b>$&#38;</b>'],
])('the agreement %j reads %j', (text, html) => {
  expect(formatEulaContent(text)).toBe(html)
})

test('closing the agreement asks first, and never passes the gate', async () => {
  build.eula = 'Terms'
  const [settings, passed, preventDefault] = [new Map<string, string>(), vi.fn(), vi.fn()]
  // Not awaited, because the promise must stay pending: "passed" would record it if the gate ever
  // opened.
  void new EulaManager().showIfNeeded(settings as never).then(passed)
  // The button's index is also the expected number of quits: after 0 the program stays, after 1 it
  // has quit once.
  for (const response of [0, 1]) {
    dialog.showMessageBox.mockResolvedValueOnce({ response })
    windows[0]!.emit('close', { preventDefault })
    // Lets the promises behind the message box settle before the result is read.
    await setImmediate()
    expect(app.quit).toHaveBeenCalledTimes(response)
  }
  expect(preventDefault).toHaveBeenCalledTimes(2)
  expect([passed.mock.calls, settings.size]).toEqual([[], 0])
})

test('a dashboard opens once, and the next time where it was left', async () => {
  vi.useFakeTimers()
  displays.push({ id: 1, workArea: { x: 0, y: 0, width: 1920, height: 1040 } })
  const settings = new Map<string, object>()
  const open = (query?: string) => createDashboardWindow(settings as never, 'live-calls', 'u1', query)
  // Both calls start before either has finished, yet must share one window. The query's "u2"
  // replaces the "u1" argument, and "%26" stays encoded, so the value isn't split in two.
  await Promise.all([open('mode=a%26b&userId=u2'), open()])
  expect(windows).toHaveLength(1)
  expect(windows[0]!.loadURL.mock.lastCall![0]).toMatch(/\?windowType=live-calls&userId=u2&mode=a%26b$/)

  windows[0]!.setBounds({ x: 40, y: 50, width: 900 })
  windows[0]!.maximize()
  // Saving is delayed, so the fake clock has to move on before the bounds are in the settings.
  vi.advanceTimersByTime(300)
  expect([...settings.keys()]).toEqual(['dashboard-live-calls-window-bounds'])
  closeDashboardWindows()
  await open()
  // The height of 800 was never set above, so it comes from the window's creation. The bounds are
  // those from before maximizing, which is remembered separately.
  expect([windows[1]!.getBounds(), windows[1]!.isMaximized()]).toEqual([
    { x: 40, y: 50, width: 900, height: 800 },
    true,
  ])
})

test('About is one window, sized for and showing the newest facts, also those that came while it loaded', async () => {
  const facts = { corvaneInfo: null, softbrand: null, theme: '', language: 'en' }
  aboutWindowManager.openOrFocus(facts)
  expect(windows[0]!.getBounds().height).toBe(435)
  // Arrives while the first window is still loading: it must grow from 435 to 630 and show the
  // version, with no second window.
  aboutWindowManager.openOrFocus({ ...facts, corvaneInfo: { version: '7' } } as AboutRequestPayload)
  await Promise.resolve()
  expect(windows.map((window) => window.getBounds().height)).toEqual([630])
  expect(windows[0]!.webContents.send.mock.lastCall).toMatchObject([
    'onAboutData',
    { corvaneInfo: { version: '7' }, logoDataUrl: 'data:,logo' },
  ])
  windows[0]!.close()
  aboutWindowManager.openOrFocus(facts)
  // The array keeps closed windows too, so two entries mean that a new one was made.
  expect(windows).toHaveLength(2)
})
