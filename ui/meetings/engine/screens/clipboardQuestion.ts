// Whether what the user has copied may go to whoever shares a screen with them.
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

/** Firefox and Safari know no such permission: they ask at each reading. */
async function permission(): Promise<PermissionState> {
  try {
    return (await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })).state
  } catch {
    return 'prompt'
  }
}

/** Where the page may read it the user is asked here, otherwise by the browser. */
export async function mayReadClipboard(signal: AbortSignal): Promise<boolean> {
  const { confirm } = useConfirmDialog()
  const state = await permission()
  if (state === 'granted')
    return confirm(
      {
        title: t('meeting.share-clipboard-title'),
        description: t('meeting.share-clipboard-description'),
        confirmLabel: t('common.share'),
        // It comes by itself.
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
