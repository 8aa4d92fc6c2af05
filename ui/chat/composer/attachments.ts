// Which of the files that are pasted, dropped or picked join those that wait in a composer. Each refusal says why.
import { draftOf, saveDraft, type Place } from '#ui/chat/composer/drafts.ts'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import type { TransferredFiles } from '#ui/files/transferredFiles.ts'
import { isUnderUploadLimit, MAX_FILES_AT_ONCE } from '#ui/files/uploadLimits.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

export function filesToAttach(
  { clipboardFiles, editingMessage }: MessageDraft,
  { files, folderCount }: TransferredFiles,
): File[] {
  if (editingMessage.id) {
    toast.error(t('chat.you-cant-add-files-in-edit-mode'))
    return []
  }
  const room = MAX_FILES_AT_ONCE - clipboardFiles.length
  if (files.length > room) toast.error(t('chat.you-cant-upload-more-than-5-files'))
  else if (folderCount > 0) toast.error(t('chat.you-cant-send-directory-types'))
  return files.slice(0, room).filter(isUnderUploadLimit)
}

/** Adds files to the draft of a chat or a thread that has no composer in view. */
export function attachElsewhere(place: Place, files: File[]): void {
  const draft = draftOf(place)
  const added = filesToAttach(draft, { files, folderCount: 0 })
  const clipboardFiles = [...draft.clipboardFiles, ...added]
  if (added.length > 0) saveDraft(place, Object.assign(new MessageDraft(), draft, { clipboardFiles }))
}
