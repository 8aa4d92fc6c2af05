// A new avatar that couldn't be read, or that the PBX has refused.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { store } from '#ui/state/store.ts'

export function failAvatarChange(): void {
  Object.assign(store.state.currentUser, { updatingUserAvatar: false, newAvatarFile: '' })
  toast.error(t('contacts.failed-to-upload-avatar'))
}
