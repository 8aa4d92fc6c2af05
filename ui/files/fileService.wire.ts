// The PBX's file service: its addresses, and how it describes a file.

export const FSS_FILE_PATH = '/fss/file'
/** Below "/fss/". */
export const FSSUploadEndpoints = { FILE: 'file', GROUP_ICON: 'group-icon' } as const

/** A file of the file service. */
export interface StoredFile {
  /** None until the upload has finished. */
  id: string | null
  name: string
  size: number
  /** A `MessageFileType`. */
  type: string
  dimensions?: string | null
  /** The id of its small picture, where the service made one. */
  thumbnail?: string | null
  thumb_size?: number | null
  /** Its width and height, such as "320x240". */
  thumb_dim?: string | null
}
