// Gives the user a file: the browser saves it, in the desktop program the host does.

/** The download reads the address after the click: released too early, the file is empty on a busy computer. */
const RELEASE_AFTER_MS = 60_000

/** The object address belongs to the download from here on. */
export function saveToFileSystem(objectUrl: string, fileName: string): void {
  const link = document.createElement('a')
  link.href = objectUrl
  link.download = fileName
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(objectUrl), RELEASE_AFTER_MS)
}
