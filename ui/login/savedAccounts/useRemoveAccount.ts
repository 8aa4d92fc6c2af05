// Asks, and then forgets a saved account with everything that this computer keeps for it.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { dispatch } from '#ui/state/store.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

export function useRemoveAccount() {
  const { confirm } = useConfirmDialog()

  return async (id: string): Promise<void> => {
    const { savedAccounts, userAccount } = loginActor.getSnapshot().context
    const account = [...savedAccounts, userAccount].find((known) => known?.id === id)
    const isConfirmed = await confirm({
      title: t('accounts.remove-this-saved-account'),
      description: [
        [account?.name, account?.email].filter(Boolean).join(', '),
        t('chat.leave-delete-group-modal-message2'),
        desktopAPI
          ? t('accounts.if-remove-account-data-will-be-deleted')
          : t('accounts.browser-forgets-account'),
      ],
      confirmLabel: t('common.remove'),
      confirmVariant: 'danger',
    })
    if (!isConfirmed) return
    if (loginActor.getSnapshot().context.userAccount?.id === id) {
      // The empty form would begin with the credentials of the removed account.
      await dispatch('socket/storeUserEmail', '')
      await dispatch('socket/storeUserPassword', '')
    }
    loginActor.send({ type: 'ACCOUNT.REMOVE_SAVED', id })
    await desktopAPI?.deleteAccountData(id)
  }
}
