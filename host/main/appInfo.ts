// Describes the program and the operating system, for About and for support requests.
import { app } from 'electron'
import { arch, release, version } from 'node:os'
import type { DesktopAppInfo } from '#host/types/app.ts'

/** Releases of macOS by the main number of their kernel. */
const macReleases: Record<string, string> = {
  20: 'Big Sur 11',
  21: 'Monterey 12',
  22: 'Ventura 13',
  23: 'Sonoma 14',
  24: 'Sequoia 15',
  25: 'Tahoe 26',
}

/**
 * Takes the system's facts as arguments and reads nothing itself, so any platform can be described
 * on any other.
 */
export function describeOs(
  platform: NodeJS.Platform,
  kernel: string,
  osVersion: string,
): { name: string; version: string } {
  switch (platform) {
    case 'win32':
      return { name: 'Windows', version: osVersion.replace(/windows/i, '').trim() }
    // Only the main number counts: "24.3.0" gives "24" and so "Sequoia 15". A number that the
    // table lacks leaves the kernel's version as it is.
    case 'darwin':
      return { name: 'macOS', version: macReleases[kernel.split('.')[0] ?? ''] ?? kernel }
    case 'linux': {
      if (!osVersion.includes('Ubuntu')) return { name: 'Linux', version: kernel }
      // The release follows a tilde, as in "#45~22.04.1-Ubuntu SMP", which gives "22.04.1".
      // Without one, the kernel's version stands alone.
      const ubuntu = /~([\d.]+)/.exec(osVersion)?.[1]
      return { name: 'Ubuntu', version: ubuntu ? `${ubuntu} (${kernel})` : kernel }
    }
    default:
      return { name: 'Unknown OS', version: '' }
  }
}

export const getAppInfo = (): DesktopAppInfo => ({
  name: app.name,
  version: app.getVersion(),
  shellVersion: process.versions.electron,
  engineVersion: process.versions.chrome,
  osInfo: { ...describeOs(process.platform, release(), version()), arch: arch() },
})
