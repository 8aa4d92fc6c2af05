// `protocol`: the schemes that the program itself answers, see schemes.ts for how Chromium gets to them.
import type { Protocol } from 'electron'
import { answerScheme } from '#electron-local/loopback.ts'
import { registerScheme } from '#electron-local/schemes.ts'

export const protocol: Pick<Protocol, 'registerSchemesAsPrivileged' | 'handle'> = {
  registerSchemesAsPrivileged: (schemes) => schemes.forEach(({ scheme }) => registerScheme(scheme)),
  handle(scheme, handler) {
    registerScheme(scheme)
    answerScheme(scheme, handler)
  },
}
