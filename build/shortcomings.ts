// Says in plain words what a machine lacks for making an installer.
import { existsSync } from 'node:fs'
import type { BrandData } from '#host/brand/oemList.ts'
import { SIGNING_SCRIPT } from './winsign.ts'

const NO_NETWORK = /\b(ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ETIMEDOUT|ENETUNREACH)\b/

/** What is known before anything is built; empty when nothing lacks. */
export function lackBeforehand({ windowsSignBrand }: BrandData, platform = process.platform): string {
  return platform === 'win32' && windowsSignBrand && !existsSync(SIGNING_SCRIPT)
    ? `This brand is signed as ${windowsSignBrand}, and the script that signs is missing: ${SIGNING_SCRIPT}`
    : ''
}

/** What the machine lacked, going by the failure; empty if the failure has another cause. */
export function lackBehind(failure: unknown, hasElectron: boolean): string {
  if (!(failure instanceof Error) || !NO_NETWORK.test(failure.message)) return ''
  return hasElectron
    ? `The program is packed, but the packager cannot download the tools that make its installer (${failure.message}).
Name a mirror of them in ELECTRON_BUILDER_BINARIES_MIRROR.`
    : `The program is built, but Electron cannot be downloaded (${failure.message}).
Name a mirror in ELECTRON_MIRROR, or a folder that holds it with --electron.`
}
