// The ways through the settings that journeys, pictures and benchmarks share.
import type { Page } from 'playwright-core'

/** The icons by which the pages are found, since they are the same in every language. */
const ICONS = {
  Phone: 'phone',
  Audio: 'volume-2',
  Alerts: 'bell',
  Modules: 'blocks',
  Meeting: 'video',
  Chat: 'message-square',
  CRM: 'briefcase',
  Appearance: 'sun-moon',
  MCP: 'plug',
  Other: 'circle-ellipsis',
}
export type SettingsPage = keyof typeof ICONS

export async function openSettings(page: Page, name: SettingsPage, tab?: number): Promise<void> {
  const sidebar = page.locator('.preferences-sidebar')
  if (!(await sidebar.isVisible())) await page.locator('nav .lucide-settings').click()
  const link = sidebar.locator(`.list-row:has([data-icon=${ICONS[name]}])`)
  // The row is opened by key. A click would first wait some frames for it to stand still, dozens of times in one journey.
  await link.locator('button').press('Enter')
  await link.and(page.locator('.selected')).waitFor()
  if (tab === undefined) return
  const wanted = page.locator('.settings-page .section-tab').nth(tab)
  await wanted.click()
  await wanted.and(page.locator('.active')).waitFor()
}

export async function select(page: Page, name: string, option: string | RegExp): Promise<void> {
  await page.getByRole('combobox', { name, exact: true }).click()
  await page.getByRole('option', { name: option }).click()
  await page.getByRole('listbox').waitFor({ state: 'detached' })
}

interface AudioWatch {
  captures: number
  /** How many sounds of scripts are playing. The page's own elements don't count. */
  soundsPlaying(): number
  left(): { microphones: number; contexts: number; intervals: number; frames: number }
}

declare global {
  var audioWatch: AudioWatch
}

/** Runs in the page: keeps count of what is opened from now on. */
export function watchAudioUse(): void {
  const tracks: MediaStreamTrack[] = []
  const capture = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
  navigator.mediaDevices.getUserMedia = async (constraints) => {
    audioWatch.captures++
    const stream = await capture(constraints)
    tracks.push(...stream.getTracks())
    return stream
  }

  function instancesOf<Made extends object>(
    name: 'Audio' | 'AudioContext',
    settings: Partial<Made> = {},
  ): Made[] {
    const made: Made[] = []
    const construct = (Maker: new () => Made, given: []) =>
      made[made.push(Object.assign(new Maker(...given), settings)) - 1] as Made
    Object.assign(window, { [name]: new Proxy(window[name] as unknown as new () => Made, { construct }) })
    return made
  }
  const sounds = instancesOf<HTMLAudioElement>('Audio', { loop: true })
  const contexts = instancesOf<AudioContext>('AudioContext')

  const intervals = new Set<unknown>()
  const frames = new Set<number>()
  const [start, clear] = [setInterval.bind(window), clearInterval.bind(window)]
  const [request, cancel] = [requestAnimationFrame.bind(window), cancelAnimationFrame.bind(window)]
  Object.assign(window, {
    setInterval(run: () => void, ms: number) {
      const interval = start(run, ms)
      intervals.add(interval)
      return interval
    },
    clearInterval(interval: number) {
      intervals.delete(interval)
      clear(interval)
    },
    requestAnimationFrame(run: FrameRequestCallback) {
      const frame = request((time) => {
        frames.delete(frame)
        run(time)
      })
      frames.add(frame)
      return frame
    },
    cancelAnimationFrame(frame: number) {
      frames.delete(frame)
      cancel(frame)
    },
  })

  globalThis.audioWatch = {
    captures: 0,
    soundsPlaying: () => sounds.filter(({ paused }) => !paused).length,
    left: () => ({
      microphones: tracks.filter(({ readyState }) => readyState === 'live').length,
      contexts: contexts.filter(({ state }) => state !== 'closed').length,
      intervals: intervals.size,
      frames: frames.size,
    }),
  }
}

/** Waits until the microphone's level moves. The fake microphone beeps about once a second. */
export const levelMoves = (page: Page): Promise<void> =>
  page.locator('.mic-level-meter:not([aria-valuenow="0"])').waitFor({ state: 'attached' })
