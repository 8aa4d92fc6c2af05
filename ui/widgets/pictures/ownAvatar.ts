// Changing the user's own picture, from the picker to the PBX.
import { getCompressedImage } from '#ui/files/compression.ts'
import { toBase64 } from '#ui/files/localFiles.ts'
import { pickPicture } from '#ui/files/pickPicture.ts'
import { inMegabytes, UploadLimit } from '#ui/files/uploadLimits.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { failAvatarChange } from '#ui/session/avatarFailure.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { dispatch, store } from '#ui/state/store.ts'

/** Whether that user is still signed in. Otherwise a picture that was picked for them is dropped. */
const isStill = (userId: string) => store.state.currentUser.user_id === userId

/** Lets the user pick a picture. With `withEditor` it goes to the editor, which hands its result to `updateAvatar`. */
export async function handleAvatarFileInput(withEditor: boolean): Promise<void> {
  const { user_id } = store.state.currentUser
  const file = await pickPicture()
  if (!file) return
  const refuse = (reason: string) => void toast.error(`${t('contacts.failed-to-upload-avatar')}. ${reason}`)
  if (file.size > UploadLimit.AVATAR) {
    refuse(t('files.cant-upload-image-larger-than', { sizeMB: inMegabytes(UploadLimit.AVATAR) }))
    return
  }
  const picture = await getCompressedImage(file).catch(() => refuse(t('files.not-a-picture')))
  if (picture && isStill(user_id))
    await (withEditor ? dispatch('setAvatarFile', picture) : updateAvatar(picture))
}

/**
 * Sends the picture to the PBX. The user's picture counts as being updated until the PBX tells of the new one, or
 * refuses it.
 */
export async function updateAvatar(file: File): Promise<void> {
  const { user_id } = store.state.currentUser
  store.state.currentUser.updatingUserAvatar = true
  const base64 = await toBase64(file).catch(() => '')
  if (!isStill(user_id)) return
  if (base64) emitter.emit('change-avatar', base64, file.name.replace(/.*\./s, '').toLowerCase())
  else failAvatarChange()
  store.state.currentUser.newAvatarFile = ''
}
