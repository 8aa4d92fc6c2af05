// The pictures of files that lie with the contact-centre service.
import { downloadFile, downloadThumbnail } from '#ui/contactCentre/engine/client/service.ts'
import { toBase64 } from '#ui/chat/engine/files/localFiles.ts'
import type { ThumbnailFile, ThumbnailService } from '#ui/widgets/attachments/thumbnails.ts'

export const ticketFiles: ThumbnailService<ThumbnailFile> = {
  async downloadThumbnail({ id }, downloadOriginal) {
    const picture = await (downloadOriginal ? downloadFile : downloadThumbnail)(id ?? '')
    return { src: await toBase64(picture) }
  },
}
