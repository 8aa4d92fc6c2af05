// The FFmpeg that is shipped: the package manager installs only the one for this machine.
import { join } from 'node:path'

const { platform, arch } = process

export const ffmpegName = platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg'

export const shippedFfmpeg = (root: string): string =>
  join(root, 'node_modules/@ffmpeg-installer', `${platform}-${arch}`, ffmpegName)
