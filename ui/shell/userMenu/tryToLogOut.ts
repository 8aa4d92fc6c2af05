// Signs the user out; asks first where that costs them this device's second factor.
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

export async function tryToLogOut(): Promise<void> {
  const isConfirmed =
    !TokenStorageService.getAuthToken() ||
    (await useConfirmDialog().confirm({
      title: t('login.you-are-about-to-log-out'),
      description: t('login.tfa-token-will-be-removed'),
      confirmLabel: t('navigation.logout'),
      confirmVariant: 'success',
      rememberKey: 'logout-confirmation-modal',
    }))
  if (isConfirmed) loginActor.send({ type: 'LOGOUT' })
}
