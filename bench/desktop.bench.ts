// What tray, updater and the hidden call stack cost the start, and what the hidden call stack saves a call.
import assert from 'node:assert/strict'
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { ratio, type Figure } from '#bench/figure.ts'
import { openProgram, type Program } from '#e2e/program.ts'
import type { SerializedCallSession } from '#host/types/callStack.ts'
import { hostFile } from '#scripts/build.ts'

const BARE_HOST = 'bare/main.js'
const dist = join(import.meta.dirname, '../dist')

/**
 * Builds the same host with two files emptied. It gets a folder of its own, since what a host loads late has the same
 * name in both.
 */
async function buildBareHost(): Promise<void> {
  const emptied = {
    'customWindows/companions.ts': 'export const attachCompanions = () => {}',
    'updates/updater.ts': 'export {}',
  }
  const load = (id: string) => Object.entries(emptied).find(([file]) => id.endsWith(file))?.[1]
  cpSync(join(dist, 'local'), join(dist, 'bare'), { recursive: true })
  await build({
    ...hostFile('host/main/index.ts', BARE_HOST, 'es', 'electron-local/index.ts'),
    plugins: [{ name: 'bare-host', enforce: 'pre', load }],
  })
}

async function signInPage(host?: string): Promise<number> {
  const started = performance.now()
  const program = await openProgram({ entry: host && join(dist, host) })
  await program.page.waitForFunction(() => document.querySelector('#email-input'))
  const took = performance.now() - started
  assert.equal((await program.desktop.readTray()).picture, host ? '' : 'offline')
  await program.stop()
  return took
}

const call: SerializedCallSession = {
  call: {
    uid: '1',
    connectedNum: '102',
    connectedName: 'Tomasz',
    state: 1,
    ctype: 0,
    isConferenceCall: false,
  },
  confid: null,
  sip_session: null,
  softphone_options: { softphone: true, onHold: false, micMuted: false },
  isUnheard: false,
  supervisedTransfer: false,
  supervisedTransferTarget: null,
  supervisedTransferName: null,
  transferButtonsDisabled: false,
  whyToWait: '',
}

const tell = ({ page }: Program, sessions: SerializedCallSession[]) =>
  page.evaluate(
    (all) =>
      window.desktopAPI?.updateCallStackData({
        sessions: all,
        theme: 'Light',
        hasActiveCalls: all.length > 0,
      }),
    sessions,
  )

async function callToCard(program: Program, window: Promise<Page>): Promise<number> {
  const started = performance.now()
  await tell(program, [call])
  const stack = await window
  await stack.waitForFunction(() => document.querySelector('.call-card')?.textContent.includes('Tomasz'))
  const took = performance.now() - started
  assert.equal((await program.desktop.readWindows('call-stack'))[0]?.isVisible, true)
  await tell(program, [])
  await stack.locator('.call-card').waitFor({ state: 'detached' })
  return took
}

async function callStack(): Promise<number> {
  const program = await openProgram()
  try {
    await (await program.window('callStack')).waitForLoadState()
    const hidden = async () => callToCard(program, Promise.resolve(await program.window('callStack')))
    const fresh = async () => {
      await (await program.window('callStack')).close()
      while ((await program.desktop.readWindows('call-stack')).length > 0);
      // The host hears that there are no calls: until then, a call stack that the user has closed stays away.
      await tell(program, [])
      return callToCard(program, program.page.context().waitForEvent('page'))
    }
    return await ratio(7, hidden, fresh)
  } finally {
    await program.stop()
  }
}

export default async function measure(): Promise<Figure[]> {
  await buildBareHost()
  const start = await ratio(7, signInPage, () => signInPage(BARE_HOST))
  return [
    { name: 'start with tray, updater and hidden call stack, against without', value: start, atMost: 1.1 },
    {
      name: 'a call to its card in the hidden stack, against a fresh window',
      value: await callStack(),
      atMost: 0.25,
    },
  ]
}
