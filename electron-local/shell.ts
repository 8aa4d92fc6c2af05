// `shell`: hands addresses and files to the desktop, which opens them with its own programs.
import type { Shell } from 'electron'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname } from 'node:path'

const openers: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

async function open(target: string): Promise<void> {
  const [program, ...args] = openers[process.platform] ?? ['xdg-open']
  const child = spawn(program, [...args, target], { stdio: 'ignore', detached: true })
  child.unref()
  await once(child, 'spawn')
}

export const shell: Pick<Shell, 'openExternal' | 'openPath' | 'showItemInFolder'> = {
  openExternal: open,
  /** As in Electron, a failure is told and not thrown. */
  openPath: (path) =>
    open(path).then(
      () => '',
      (error: unknown) => String(error),
    ),
  /** Opens the folder; only the file manager of each desktop knows how to select a file in it. */
  showItemInFolder(path) {
    open(dirname(path)).catch((error: unknown) => console.error(error))
  },
}
