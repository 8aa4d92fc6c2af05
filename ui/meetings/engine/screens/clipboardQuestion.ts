// Asks whether what the user has copied may be sent to the person whose screen they control.
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

/**
 * Gives the state of the permission to read the clipboard. Firefox and Safari know no such permission: they ask at each
 * reading.
 */
async function permission(): Promise<PermissionState> {
  try {
    return (await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })).state
  } catch {
    return 'prompt'
  }
}

/** Asks the user in a dialog where the page may read the clipboard without asking. Otherwise the browser asks. */
export async function mayReadClipboard(signal: AbortSignal): Promise<boolean> {
  const { confirm } = useConfirmDialog()
  const state = await permission()
  if (state === 'granted')
    return confirm(
      {
        title: t('meeting.share-clipboard-title'),
        description: t('meeting.share-clipboard-description'),
        confirmLabel: t('common.share'),
        // The dialog opens by itself, so it doesn't take the focus.
        autoFocus: false,
      },
      signal,
    )
  if (state === 'denied')
    await confirm(
      {
        title: t('meeting.clipboard-permission-denied-title'),
        description: t('meeting.clipboard-permission-denied-description'),
        confirmLabel: t('common.ok'),
        cancelButton: false,
        autoFocus: false,
      },
      signal,
    )
  return true
}
