// Puts a window's preload script into its pages: into a world of its own, before the first script of the page.
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { Session } from '#electron-local/chromium/connection.ts'
import { captureScript } from '#electron-local/capture.ts'
import { fetchScript } from '#electron-local/fetch.ts'
import { letterbox } from '#electron-local/loopback.ts'
import { isServedHere } from '#electron-local/schemes.ts'
import { putBack, takeOut } from '#electron-local/structure.ts'
import { pageScript } from '#electron-local/worlds.ts'

/** What the preload script finds around it. */
export interface Surroundings {
  /** Name of the events between the page's world and this one. */
  channel: string
  /** Missing for pages that come from elsewhere, such as a development server. */
  letterbox?: typeof letterbox
}

export type FromPage =
  | { kind: 'invoke'; id: number; channel: string; args: unknown[] }
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'window'; dark: boolean; hasFocus: boolean; barHeight: number }
  | { kind: 'context-menu'; isEditable: boolean }

export type ToPage =
  | { kind: 'push'; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; error: string }

const world = 'preload'

/** Only the program's own pages get the script, that is documents of `origin`, and no frames inside them. */
export async function installPreload(
  session: Session,
  { path, args, origin }: { path: string; args: string[]; origin: string },
): Promise<void> {
  const channel = randomUUID()
  const surroundings: Surroundings = isServedHere(origin) ? { channel, letterbox } : { channel }
  const { platform, versions } = process
  const own = `self === top && location.origin === ${JSON.stringify(origin)}`
  const preload = `((surroundings, process, module, exports) => {${readFileSync(path, 'utf8')}\n})`
  const given = [surroundings, { platform, versions, argv: args }, { exports: {} }, {}]
  await Promise.all([
    session.send('Runtime.addBinding', { name: 'toHost', executionContextName: world }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `if (${own}) { ${captureScript(pageScript(channel, { takeOut, putBack }))}; ${fetchScript()} }`,
    }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      worldName: world,
      source: `if (${own}) ${preload}(...${JSON.stringify(given)})`,
    }),
  ])
}
