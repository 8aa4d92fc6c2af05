// The pictures of files in conversations with customers: small ones, and those that stand in the text of a mail.
import { downloadPicture, downloadThumbnail } from '#ui/contactCentre/engine/client/service.ts'
import type { FileAttachment } from '#ui/contactCentre/records/fileAttachment.ts'
import { dataUrlToFile, readAsDataUrl, toBase64 } from '#ui/files/localFiles.ts'
import {
  fetchPicture,
  remotePicture,
  type ThumbnailFile,
  type ThumbnailService,
} from '#ui/files/thumbnails.ts'
import { strangersPicture } from '#ui/foundation/pictures/strangersPicture.ts'
import { wakePictures } from '#ui/foundation/texts/cleanMail.ts'

export const ticketPictures: ThumbnailService<ThumbnailFile> = {
  downloadThumbnail: async ({ id }, downloadOriginal) => ({
    src: await toBase64(await (downloadOriginal ? downloadPicture(id ?? '') : downloadThumbnail(id ?? ''))),
  }),
}

/** A stranger's mail may have percent signs that encode nothing. */
function decodeId(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** A mail names the pictures in its text by "cid:" and an id; the service says at most the file's own, or its name. */
function findInlineFile(address: string, files: readonly FileAttachment[]): FileAttachment | undefined {
  if (!/^cid:/i.test(address)) return undefined
  const cid = decodeId(address.slice('cid:'.length))
  const [name] = cid.split('@')
  return files.find(({ id }) => id === cid) ?? files.find((file) => file.name === name)
}

const addressOf = (picture: Element) => wakePictures(picture.getAttribute('src') ?? '')

/** A picture that came with the mail, as a file or written into its text. Nothing for all others. */
export async function inlinePicture(
  address: string,
  files: readonly FileAttachment[],
): Promise<string | undefined> {
  if (address.startsWith('data:'))
    try {
      return await readAsDataUrl(await strangersPicture(dataUrlToFile(address, '')))
    } catch {
      return undefined
    }
  const file = findInlineFile(address, files)
  const original = file && remotePicture({ id: file.id, name: file.name, type: file.type }, true)
  return original && fetchPicture(ticketPictures, file, original)
}

/** Puts them in as they come, beside the addresses that the mail has for them. */
export function showInlinePictures(mail: ParentNode, files: readonly FileAttachment[]): void {
  for (const picture of mail.querySelectorAll('img'))
    void inlinePicture(addressOf(picture), files).then((address) => address && (picture.srcset = address))
}

/** Without its file a picture would be a gap in the text of whoever gets the mail. */
export function removeInlinePicture(
  mail: ParentNode,
  removed: FileAttachment,
  files: readonly FileAttachment[],
): void {
  for (const picture of mail.querySelectorAll('img'))
    if (findInlineFile(addressOf(picture), files) === removed) picture.remove()
}

/** For a mail that goes out. */
export const withoutShownPictures = (html: string): string =>
  wakePictures(html.replaceAll(/ srcset="data:[^"]*"/g, ''))
