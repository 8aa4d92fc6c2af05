// The user's photo, which the user's own client gives to the others in a meeting.
import { dataUrlToFile } from '#ui/files/localFiles.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { AvatarDownloader } from '#ui/state/directory/avatarDownloader.ts'
import { pinia } from '#ui/state/pinia.ts'
import { store } from '#ui/state/store.ts'

/** Loads the photo. A guest has chosen it on the page before the meeting; a colleague's is in the directory. */
export async function loadOwnPicture(): Promise<Blob | undefined> {
  const { avatar = '', internalUser } = useParticipantsStore(pinia).own ?? {}
  if (!internalUser) return avatar ? dataUrlToFile(avatar, '') : undefined
  const address = store.state.currentUser.avatar
  return address ? new AvatarDownloader().download(address) : undefined
}
