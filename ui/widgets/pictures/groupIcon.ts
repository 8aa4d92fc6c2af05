// Changing a group's icon: the file service keeps the picture, and the chat server tells the group where.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { getCompressedImage } from '#ui/files/compression.ts'
import { FileSharingModule } from '#ui/files/fileSharing.ts'
import { pickPicture } from '#ui/files/pickPicture.ts'
import { parseRecord } from '#ui/foundation/checks.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { session } from '#ui/state/session/session.ts'
import { dispatch } from '#ui/state/store.ts'

/** @param iconData the file service's record as JSON text; empty for the default icon */
export function setGroupIcon(sessionId: string, iconData: string): Promise<void> {
  ChatAPI.groupIconChange(sessionId, iconData)
  return dispatch('chat/updateSessionIcon', { sessionId, iconData })
}

async function upload(sessionId: string, file: File): Promise<string> {
  const content = await getCompressedImage(file)
  const { name, type } = content
  const answer = await FileSharingModule.uploadGroupIcon(
    { name, type, content },
    crypto.randomUUID(),
    sessionId,
  )
  if (!parseRecord(answer)) throw new Error('The answer is no file record')
  return answer
}

/** Lets the user pick a picture and makes it the group's icon. If that fails, the user is told here. */
export async function changeGroupIcon(sessionId: string): Promise<void> {
  const userId = session.currentUserId
  const file = await pickPicture()
  if (!file || userId !== session.currentUserId) return
  await dispatch('chat/markGroupIconAsUpdating', sessionId)
  try {
    await setGroupIcon(sessionId, await upload(sessionId, file))
  } catch (error) {
    logger.app.warn('File sharing service error', { detail: String(error) })
    if (userId === session.currentUserId)
      toast.error(t('chat.unable-to-upload-group-icon'), { timeout: Infinity })
  } finally {
    await dispatch('chat/markGroupIconAsFinishedUpdating', sessionId)
  }
}
