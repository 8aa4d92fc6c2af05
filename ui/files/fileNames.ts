// What a file's name says: whether the page can preview it, and under which name it is saved.

const PREVIEWABLE_IMAGE_EXTS = new Set(['jpg', 'jpeg', 'png', 'gif', 'webp'])
const PREVIEWABLE_VIDEO_EXTS = new Set(['mp4', 'webm', 'ogg', 'mov', 'mkv'])
const PREVIEWABLE_PDF_EXTS = new Set(['pdf'])

/** What follows the last dot of a name, in lower case; a name without a dot is taken whole. */
export const extensionOf = (name: string): string => name.slice(name.lastIndexOf('.') + 1).toLowerCase()

export const isVideo = (name: string): boolean => PREVIEWABLE_VIDEO_EXTS.has(extensionOf(name))
export const isPdf = (name: string): boolean => PREVIEWABLE_PDF_EXTS.has(extensionOf(name))
export const isPreviewable = (name: string): boolean =>
  PREVIEWABLE_IMAGE_EXTS.has(extensionOf(name)) || isVideo(name) || isPdf(name)

/** On Windows these mean a device or a setting of the folder, whatever their ending. */
const RESERVED_NAME = /^(?=(?:con|prn|aux|nul|clock\$|com\d|lpt\d)(?:\.|$)|(?:desktop\.ini|thumbs\.db)$)/i
/** Windows runs or opens these as soon as their folder shows. */
const SHELL_ENDING = /\.(?:lnk|local|scf|url|\{[^.]*\})$/i

/**
 * The name under which a file is saved, without what a download drops from it or replaces: "run.exe." is saved as
 * "run.exe". A name that some system would change is changed here, or whoever waits for the file would wait for another
 * one.
 */
export function savableName(name: string): string {
  const usable = name
    .replaceAll(/["~*/:<>?\\|\p{Cc}\p{Cf}]/gu, '_')
    .replaceAll(/^[\s.]+|(?<![\s.])[\s.]+$/g, '')
  return usable.replace(RESERVED_NAME, '_').replace(SHELL_ENDING, '$&.download') || 'download'
}

/** "report.pdf" becomes "report-1767225600000.pdf". */
export const withSuffix = (name: string, suffix: number): string =>
  name.replace(/(\.[^.]*)?$/, (extension) => `-${suffix}${extension}`)

export const baseName = (path: string): string => path.split(/[\\/]/).at(-1) ?? ''

/** The address under which the host serves a file of the download folder. */
export function buildMediaLoaderUrl(localPath: string): string {
  const segments = localPath.replaceAll('\\', '/').replace(/^\//, '').split('/')
  return `media-loader://local/${segments.map(encodeURIComponent).join('/')}`
}
