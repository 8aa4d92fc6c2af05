// How far an update of the desktop program is. It concerns the program and not the user, so it outlives a sign-out.
import { defineStore } from 'pinia'
import type { UpdateStatus } from '#host/types/updates.ts'
import { engine } from '#ui/state/engines/engines.ts'

const DAY_MS = 86_400_000

interface UpdateState {
  updateStatus: UpdateStatus
  /** In percent. */
  updateDownloadProgress: number
  updateError: string
  updateVersion: string
  /** In seconds since the epoch; from then on the running version is not to be used. */
  qelmDeadline: number | null
  /** HTML in Base64, as the update server sent it. */
  qelmReleaseNotes: string
  qelmUpdateLink: string
  qelmUpdateAvailable: boolean
  /** The user has asked for an update and waits for the answer. */
  manualUpdateCheckPending: boolean
  /** The clock at the latest answer. A getter that read it by itself would keep its first result for ever. */
  answeredAt: number
}

export const useUpdateServiceStore = defineStore('updateService', {
  ends: 'never',
  state: (): UpdateState => ({
    updateStatus: 'update-not-available',
    updateDownloadProgress: 0,
    updateError: '',
    updateVersion: '',
    qelmDeadline: null,
    qelmReleaseNotes: '',
    qelmUpdateLink: '',
    qelmUpdateAvailable: false,
    manualUpdateCheckPending: false,
    answeredAt: 0,
  }),
  getters: {
    updateNotAvailable: ({ updateStatus }) => updateStatus === 'update-not-available',
    updateAvailable: ({ updateStatus }) => updateStatus === 'update-available',
    updateDownloaded: ({ updateStatus }) => updateStatus === 'update-downloaded',
    checkingForUpdate: ({ updateStatus }) => updateStatus === 'checking-for-update',
    qelmDeadlineMs: ({ qelmDeadline }) => (qelmDeadline ? qelmDeadline * 1000 : null),
    qelmDaysLeft(): number | null {
      if (this.qelmDeadlineMs === null) return null
      return Math.max(0, Math.floor((this.qelmDeadlineMs - this.answeredAt) / DAY_MS))
    },
    qelmDeadlinePassed(): boolean {
      return this.qelmDeadlineMs !== null && this.answeredAt >= this.qelmDeadlineMs
    },
  },
  actions: {
    setCheckingForUpdate(checking: boolean) {
      if (checking) this.updateStatus = 'checking-for-update'
    },
    setUpdateAvailable(available: boolean) {
      this.updateStatus = available ? 'update-available' : 'update-not-available'
    },
    setUpdateDownloaded(downloaded: boolean) {
      if (!downloaded) return
      engine('notifications').notifyUpdateDownloaded()
      this.updateStatus = 'update-downloaded'
    },
    setUpdateDownloadProgress(percent: number) {
      this.updateStatus = 'download-progress'
      this.updateDownloadProgress = percent
    },
    setUpdateError(text: string) {
      this.updateError = text
      if (text) this.updateStatus = 'error'
    },
    setUpdateVersion(version: string) {
      this.updateVersion = version
    },
    setQelmUpdateInfo(info: { deadline?: number; releaseNotes?: string; link?: string } | null) {
      this.answeredAt = Date.now()
      this.qelmUpdateAvailable = info !== null
      this.qelmDeadline = info?.deadline ?? null
      this.qelmReleaseNotes = info?.releaseNotes ?? ''
      this.qelmUpdateLink = info?.link ?? ''
    },
    onSuccessfullyUpdated() {
      engine('notifications').notifyUpdateInstalled()
    },
    setManualUpdateCheckPending(pending: boolean) {
      this.manualUpdateCheckPending = pending
    },
  },
})
