// The update server: one JSON request that describes the program, and one reply that may offer a newer one.

/** The endpoint's path, below the server's address. */
export const UPDATE_PATH = 'varnok_next_update'

export interface QelmApiRequest {
  license: string
  tenant: string
  pbx_version: string
  /** The running version. */
  installed: string
  /** The number of the edition. */
  brand: string
  email: string
  platform: 'msix' | 'win' | 'osx_zip' | 'lin'
  os_version: string
  lang: string
  arch: string
}

export const QelmApiErrorCode = {
  HAS_UPDATE: 0,
  NO_UPDATE: 1,
  NOT_COMPATIBLE_OS: 2,
  UPDATES_NOT_SUPPORTED: 3,
  UPDATES_DISABLED: 4,
  NO_RELEASES: 100,
} as const

export interface QelmApiResponse {
  code: number
  version?: string
  /** Seconds since the epoch, after which the running version is not to be used; 0 for never. */
  deadline?: number
  link?: string
  fileName?: string
  /** The hash of the file, in Base64. */
  sha512?: string
  /** Stands in for `sha512`. */
  checksum?: string
  release_date?: string
  /** HTML in Base64. */
  change_log?: string
}
