// The pictures of files in conversations with customers: small ones, and those that stand in the text of a mail.
import { toBase64 } from '#ui/chat/engine/files/localFiles.ts'
import { downloadFile, downloadThumbnail } from '#ui/contactCentre/engine/client/service.ts'
import type { FileAttachment } from '#ui/contactCentre/records/fileAttachment.ts'
import {
  fetchPicture,
  remotePicture,
  type ThumbnailFile,
  type ThumbnailService,
} from '#ui/widgets/attachments/thumbnails.ts'

export const ticketPictures: ThumbnailService<ThumbnailFile> = {
  downloadThumbnail: async ({ id }, downloadOriginal) => ({
    src: await toBase64(await (downloadOriginal ? downloadFile(id ?? '') : downloadThumbnail(id ?? ''))),
  }),
}

/** A mail names the pictures in its text by "cid:" and an id; the service says at most the file's own, or its name. */
function findInlineFile(cid: string, files: readonly FileAttachment[]): FileAttachment | undefined {
  const [name] = cid.split('@')
  return files.find(({ id }) => id === cid) ?? files.find((file) => file.name === name)
}

/** Puts them in as they come. The mail is never sent from where it is shown. */
export function showInlinePictures(mail: ParentNode, files: readonly FileAttachment[]): void {
  for (const picture of mail.querySelectorAll<HTMLImageElement>('img[src^="cid:" i]')) {
    const file = findInlineFile(decodeURIComponent(picture.src.slice('cid:'.length)), files)
    const original = file && remotePicture({ id: file.id, name: file.name, type: file.type }, true)
    if (original)
      void fetchPicture(ticketPictures, file, original).then((address) => address && (picture.src = address))
  }
}
