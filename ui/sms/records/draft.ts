// What the composer of a conversation holds before it is sent.

/** In bytes, for all files of a message together. */
const MMS_BUDGET = 512_000

export class SmsDraftMessage {
  content = ''
  files: File[] = []

  get totalSizeOfFiles(): number {
    return this.files.reduce((sum, { size }) => sum + size, 0)
  }

  get remainingMmsSpace(): number {
    return MMS_BUDGET - this.totalSizeOfFiles
  }
}
