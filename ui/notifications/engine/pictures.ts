// The picture of a notification. One that can't be had is replaced: the notification matters more.
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { FileSharingModule } from '#ui/files/fileSharing.ts'
import { pictureTypeOf, readAsDataUrl } from '#ui/files/localFiles.ts'
import { hasTexts, parseJson } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'
import { isSmallEnough } from '#ui/foundation/pictures/strangersPicture.ts'
import group from '#ui/notifications/engine/pictures/group.png?inline'
import person from '#ui/notifications/engine/pictures/person.png?inline'
import thread from '#ui/notifications/engine/pictures/thread.png?inline'
import { AvatarDownloader } from '#ui/state/directory/avatarDownloader.ts'
import { Contact } from '#ui/state/directory/contact.ts'

/** Data addresses, as all pictures here: the host's toasts take no others, and none has to be released. */
export const defaultPictures = { group, person, thread }

export async function avatarPicture(user: unknown): Promise<string> {
  if (!(user instanceof Contact) || !user.avatar) return person
  try {
    return await readAsDataUrl(await new AvatarDownloader().download(user.avatar))
  } catch (error) {
    logger.app.error('Failed to download avatar for notification', { error: String(error) })
    return person
  }
}

export async function groupPicture(session: ChatSession): Promise<string> {
  const icon = parseJson(session.group?.icon ?? null)
  if (!hasTexts(icon, 'thumbnail', 'name')) return group
  const type = pictureTypeOf(icon.thumbnail.split('.').at(-1) ?? '')
  if (!type) return group
  // The icon's name is the session's id, a separator, and the time of its upload.
  const timestamp = icon.name.slice(session.id.length + 1) || Date.now()
  try {
    const { src } = await FileSharingModule.downloadThumbnail(icon, false, timestamp)
    const address = `data:${type};base64,${src}`
    return (await isSmallEnough(address)) ? address : group
  } catch {
    return group
  }
}
