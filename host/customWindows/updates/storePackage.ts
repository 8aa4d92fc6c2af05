// What is special about a program that Windows has installed as a store package.
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { scopedLog } from '#host/customWindows/updates/updateLog.ts'

export const WindowsInstallType = { NSIS: 'nsis', MSIX: 'msix' } as const
type WindowsInstallType = (typeof WindowsInstallType)[keyof typeof WindowsInstallType]

function getWindowsInstallType(): WindowsInstallType {
  const type = process.windowsStore ? WindowsInstallType.MSIX : WindowsInstallType.NSIS
  scopedLog('install-type').info(`detected=${type}`)
  return type
}

export const isStorePackage = (): boolean =>
  process.platform === 'win32' && getWindowsInstallType() === WindowsInstallType.MSIX

/**
 * The path by which others find a package's file: what a package writes below the local application data really lies in
 * its own cache.
 */
export function toPackagePath(
  path: string,
  identityName?: string,
  localData = process.env.LOCALAPPDATA,
): string {
  if (!identityName || !localData || !path.toLowerCase().startsWith(localData.toLowerCase())) return path
  try {
    const packages = join(localData, 'Packages')
    const own = readdirSync(packages).find((name) => name.startsWith(`${identityName}_`))
    const real = own && join(packages, own, 'LocalCache', 'Local', path.slice(localData.length))
    return real && existsSync(real) ? real : path
  } catch {
    return path
  }
}
