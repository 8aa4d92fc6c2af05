// `shell`: hands addresses to the desktop, which opens them with its own programs.
import type { Shell } from 'electron'
import { spawn } from 'node:child_process'
import { once } from 'node:events'

const openers: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

export const shell: Pick<Shell, 'openExternal'> = {
  async openExternal(url) {
    const [program, ...args] = openers[process.platform] ?? ['xdg-open']
    const child = spawn(program, [...args, url], { stdio: 'ignore', detached: true })
    child.unref()
    await once(child, 'spawn')
  },
}
