// Updates of the program: the pages ask for them and follow their progress.
import type { Subscribe } from '#host/types/members.ts'

export type UpdateStatus =
  | 'checking-for-update'
  | 'update-available'
  | 'update-not-available'
  | 'update-downloaded'
  | 'download-progress'
  | 'error'
  | 'updated'

/** Facts about an update, its progress or an error, as the status says. */
export type UpdateInfo = Record<string, unknown>

export interface AppUpdateEventData {
  status: UpdateStatus
  info?: UpdateInfo
  logMessage?: string
}

export interface QelmCustomRequestOptions {
  license: string
  tenant: string
  pbx_version: string
  brand: number
  email: string
  lang: string
}

export interface UpdateNotices {
  checkForUpdates(options: QelmCustomRequestOptions): void
  downloadUpdate(): void
  relaunchAndInstall(): void
}

export interface UpdatePushes {
  onMenuCheckForUpdates: []
  onUpdateEvent: [event: AppUpdateEventData]
}

export interface UpdateListeners {
  onMenuCheckForUpdates: Subscribe<UpdatePushes['onMenuCheckForUpdates']>
  onUpdateEvent(callback: (status: UpdateStatus, info?: UpdateInfo) => void): void
}
