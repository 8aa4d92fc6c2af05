// The facts that About shows and copies. Their labels stay English: support reads them.
import type { DesktopAppInfo } from '#host/types/app.ts'
import type { CorvaneInfoSnapshot } from '#host/types/windows.ts'
import { Globals } from '#ui/foundation/globals.ts'
import { t } from '#ui/foundation/internationalisation.ts'

export type AboutRow = [label: string, value: string]

/** The facts about the desktop program, without values until the host has told them. */
export const desktopRows = (info?: DesktopAppInfo): AboutRow[] => [
  ['Version', info ? `v${info.version}` : ''],
  ['Commit', Globals.GIT_REVISION],
  ['Operating System', info ? `${info.osInfo.name} ${info.osInfo.version} (${info.osInfo.arch})` : ''],
  ['Electron', info?.shellVersion ?? ''],
  ['Chromium', info?.engineVersion ?? ''],
]

export async function browserRows(): Promise<AboutRow[]> {
  const { AppInfo } = await import('#ui/about/engine/appInfo.ts')
  const info = new AppInfo()
  return [
    ['Version', `v${Globals.VARNOK_WEB_VERSION}`],
    ['Commit', Globals.GIT_REVISION],
    ['Browser', `${info.browserName} ${info.browserVersion}`],
    ['Operating System', await info.getOSWithCH()],
    ['User Agent', info.userAgent],
  ]
}

/** The facts about the PBX; none before a sign-in. The browser edition names no host: its address bar does. */
export function pbxRows(pbx: Omit<CorvaneInfoSnapshot, 'serverIp'> | null, host?: string): AboutRow[] {
  if (!pbx) return []
  const rows: AboutRow[] = [
    ['PBX Version', pbx.version],
    ['API Version', pbx.api_version],
    ['Proxy Commit', pbx.cvproxy_commit],
    ['Multi-Tenant', pbx.multi_tenant ? 'Yes' : 'No'],
  ]
  return host === undefined ? rows : [['Host', host], ...rows]
}

export function clipboardText(application: AboutRow[], pbx: AboutRow[]): string {
  const section = (title: string, rows: AboutRow[]) =>
    `${title}\n${rows.map(([label, value]) => `${label}: ${value}\n`).join('')}`
  const first = section(t('about.application-information'), application)
  return pbx.length > 0 ? `${first}\n${section(t('about.pbx-information'), pbx)}` : first
}
