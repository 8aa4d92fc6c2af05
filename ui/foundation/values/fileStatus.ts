// How far a file has come on its way to a server, or from one.

export const FileStatus = {
  PENDING: 0,
  UPLOADING: 1,
  UPLOAD_SUCCESS: 2,
  UPLOAD_FAILED: 3,
  UPLOAD_CANCELLED: 4,
  READY_TO_DOWNLOAD: 5,
  DOWNLOADING: 6,
  /** The file is in memory. */
  DOWNLOAD_SUCCESS: 7,
  DOWNLOAD_FAILED: 8,
  /** The file was handed to the file system. */
  DOWNLOAD_FINISHED: 9,
} as const
export type FileStatus = (typeof FileStatus)[keyof typeof FileStatus]
