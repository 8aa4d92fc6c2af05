// What the host reports of an update. One whose deadline has passed opens its notes; one that the user asked for is
// fetched at once.
import type { UpdateInfo, UpdateStatus } from '#host/types/updates.ts'
import { textOrEmpty } from '#ui/foundation/checks.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useModalsStore } from '#ui/state/modals.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { useUpdateServiceStore } from '#ui/updates/engine/updateService.ts'

const number = (value: unknown) => (typeof value === 'number' ? value : undefined)

/** A download goes on while the hourly check changes the status; it ends with an error only. */
let isDownloading = false

export function takeUpdateEvent(status: UpdateStatus, info: UpdateInfo = {}): void {
  const updates = useUpdateServiceStore()
  isDownloading ||= ['download-progress', 'update-downloaded'].includes(updates.updateStatus)
  switch (status) {
    case 'checking-for-update':
      updates.setCheckingForUpdate(true)
      break
    case 'update-available':
      offer(info)
      break
    case 'update-not-available':
      updates.setUpdateAvailable(false)
      updates.setQelmUpdateInfo(null)
      if (updates.manualUpdateCheckPending) toast.error(t('preferences.update-not-available'))
      updates.setManualUpdateCheckPending(false)
      break
    case 'update-downloaded':
      updates.setUpdateDownloaded(true)
      break
    case 'download-progress':
      updates.setUpdateDownloadProgress(number(info.percent) ?? 0)
      break
    case 'updated':
      updates.onSuccessfullyUpdated()
      break
    case 'error':
      isDownloading = false
      updates.setUpdateError(textOrEmpty(info.message))
  }
}

function offer(info: UpdateInfo): void {
  const updates = useUpdateServiceStore()
  updates.setUpdateAvailable(true)
  updates.setUpdateVersion(textOrEmpty(info.version))
  updates.setQelmUpdateInfo({
    deadline: number(info.deadline),
    releaseNotes: textOrEmpty(info.releaseNotes),
    link: textOrEmpty(info.path),
  })
  if (updates.manualUpdateCheckPending) {
    updates.setManualUpdateCheckPending(false)
    updates.setUpdateDownloadProgress(0)
    desktopAPI?.downloadUpdate()
  } else if (updates.qelmDeadlinePassed && !isDownloading)
    useModalsStore().updateReleaseNotesModalState({ isOpen: true, source: 'forced' })
}
