// IVF, the form in which FFmpeg writes VP8: a header, and frames that begin with their length.

/** The size of the file's own header. */
export const IVF_HEADER = 32
const FRAME_HEADER = 12

/** Gives the frame that begins there, and where it ends; nothing before all of it has come. */
export function frameAt(bytes: Buffer, at: number): { frame: Buffer; end: number } | undefined {
  const start = at + FRAME_HEADER
  const end = bytes.length < start ? Infinity : start + bytes.readUInt32LE(at)
  return bytes.length < end ? undefined : { frame: bytes.subarray(start, end), end }
}
