// One file of a contact-centre message, with the state of its transfer.
import { getFileType, MessageFileType } from '#ui/files/records/fileRecord.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'

export interface FileDescription {
  /** Empty until the file is uploaded. */
  id: string
  type: string
  mimeType?: string
  name: string
  /** In bytes. */
  size: number
  dimensions?: string
  /** An object address for a picture that is not uploaded yet. */
  thumbnail?: string
  thumbDim?: string
  thumbSize?: number
  duration?: number
  status?: FileStatus
  /** The file on this computer, while it is being sent. */
  content?: File
}

export class FileAttachment {
  id: string
  type: string
  mimeType: string
  name: string
  size: number
  dimensions: string | undefined
  thumbnail: string | undefined
  thumbDim: string | undefined
  thumbSize: number | undefined
  duration: number | undefined
  readonly content: File | undefined
  status: FileStatus
  progress = 0
  abortController = new AbortController()

  constructor({ mimeType = '', status = FileStatus.PENDING, ...file }: FileDescription) {
    this.id = file.id
    this.type = file.type
    this.mimeType = mimeType
    this.name = file.name
    this.size = file.size
    this.dimensions = file.dimensions
    this.thumbnail = file.thumbnail
    this.thumbDim = file.thumbDim
    this.thumbSize = file.thumbSize
    this.duration = file.duration
    this.content = file.content
    this.status = status
  }

  /** The kind of the file. The service may say the MIME type in its place. */
  get kind(): MessageFileType {
    const kinds = Object.values(MessageFileType)
    return kinds.find((kind) => kind === this.type) ?? getFileType({ type: this.type || this.mimeType })
  }
  get isImage(): boolean {
    return this.kind === MessageFileType.IMAGE
  }
  get isDownloading(): boolean {
    return this.status === FileStatus.DOWNLOADING
  }
  get isUploading(): boolean {
    return this.status === FileStatus.UPLOADING
  }
  get isReadyToDownload(): boolean {
    return this.status === FileStatus.READY_TO_DOWNLOAD
  }
  get uploadOrDownloadSuccessful(): boolean {
    return this.status === FileStatus.UPLOAD_SUCCESS || this.status === FileStatus.DOWNLOAD_SUCCESS
  }
  get uploadOrDownloadInProgress(): boolean {
    return this.isUploading || this.isDownloading
  }
}
