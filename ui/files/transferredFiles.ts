// The files that a paste or a drop brings.

export interface TransferredFiles {
  files: File[]
  /** A folder looks like a file, but can't be read. */
  folderCount: number
}

/** Must be called while the event runs: afterwards its items are gone. */
export function transferredFiles(event: ClipboardEvent | DragEvent): TransferredFiles {
  const data = 'clipboardData' in event ? event.clipboardData : event.dataTransfer
  const items = [...(data?.items ?? [])].filter((item) => item.kind === 'file')
  const plain = items.filter((item) => !item.webkitGetAsEntry()?.isDirectory)
  return { files: plain.flatMap((item) => item.getAsFile() ?? []), folderCount: items.length - plain.length }
}
