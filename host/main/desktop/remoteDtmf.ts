// Types the digits of a call into whatever application has the keyboard, with the tools that each system has for that.
import { systemPreferences } from 'electron'
import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'
import { pushToMain } from '#host/main/windows/windows.ts'
import { log } from '#host/services/log/log.ts'

const DTMF_DIGIT_REGEX = /^[0-9]$/
const WATCH_INTERVAL_MS = 2000
/** How macOS says that the program may not drive System Events (Automation), or that these may not type. */
const MAC_REFUSAL = /\((-1743|1002)\)/

const run = promisify(execFile)

/** Whether the program may type into other applications; only macOS asks its user for this. */
const mayType = () => process.platform !== 'darwin' || systemPreferences.isTrustedAccessibilityClient(false)

const refuse = () => pushToMain('onRemoteDtmfInjectFailed')

export function setupRemoteDtmf(): void {
  /** Resolves when all digits so far are typed: they arrive faster than that, and keep their order. */
  let typed = Promise.resolve()
  let watch: NodeJS.Timeout | undefined

  handle(
    'injectRemoteDtmf',
    { from: ['main'], args: [z.string().regex(DTMF_DIGIT_REGEX)], lenient: true },
    ([digit]) => {
      if (mayType()) typed = typed.then(() => typeDigit(digit))
      else refuse()
    },
  )
  handle('checkRemoteDtmfAccess', { from: ['main'], args: [] }, mayType)

  const stopWatch = () => clearInterval(watch)
  handle('startRemoteDtmfWatch', { from: ['main'], args: [] }, () => {
    stopWatch()
    watch = setInterval(() => {
      if (mayType()) return
      stopWatch()
      refuse()
    }, WATCH_INTERVAL_MS)
  })
  handle('stopRemoteDtmfWatch', { from: ['main'], args: [] }, stopWatch)
}

async function typeDigit(digit: string): Promise<void> {
  try {
    if (process.platform === 'win32') await typeOnWindows(digit)
    else if (process.platform === 'darwin')
      await run('/usr/bin/osascript', ['-e', `tell application "System Events" to keystroke "${digit}"`])
    else await typeOnLinux(digit)
  } catch (error) {
    if (MAC_REFUSAL.test(String(error))) refuse()
    const linux = process.platform === 'linux'
    log.error(`[RemoteDTMF] ${linux ? 'Linux injection failed' : 'Failed to inject digit'}:`, error)
  }
}

/** Types with xdotool, which works on X11, or else with ydotool, which also works on Wayland. */
async function typeOnLinux(digit: string): Promise<void> {
  try {
    await run('xdotool', ['type', '--delay', '0', '--clearmodifiers', '--', digit])
  } catch {
    await run('ydotool', ['type', '--', digit])
  }
}

/** PowerShell takes a second to start, so one stays and reads digit after digit. */
let keyboard: ChildProcess | undefined

function typeOnWindows(digit: string): Promise<void> {
  if (!keyboard || keyboard.exitCode !== null) {
    const system = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32')
    const script =
      'Add-Type -AssemblyName System.Windows.Forms; while ($digit = [Console]::ReadLine()) { [Windows.Forms.SendKeys]::SendWait($digit) }'
    keyboard = spawn(
      join(system, 'WindowsPowerShell\\v1.0\\powershell.exe'),
      ['-NoProfile', '-NonInteractive', '-Command', script],
      { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true },
    )
    keyboard.once('error', (error) => log.error('[RemoteDTMF] Failed to inject digit:', error))
  }
  const { stdin } = keyboard
  return new Promise((resolve, reject) => {
    if (stdin) stdin.write(`${digit}\n`, (error) => (error ? reject(error) : resolve()))
  })
}
