// Sound as the telephone system has it: 8000 samples a second, of 16 bits inside and in µ-law on the wire.
import { convert } from '#sandbox/files/ffmpeg.ts'

export const SAMPLE_RATE = 8000
export const FRAME_MS = 20
export const FRAME_SAMPLES = (SAMPLE_RATE * FRAME_MS) / 1000

const FULL_SCALE = 32_767
const BIAS = 0x84

export function fromMuLaw(bytes: Uint8Array): Int16Array {
  return Int16Array.from(bytes, (byte) => {
    const size = ((((~byte & 0x0f) << 3) + BIAS) << ((~byte >> 4) & 7)) - BIAS
    return ~byte & 0x80 ? -size : size
  })
}

export function toMuLaw(samples: Int16Array): Uint8Array {
  return Uint8Array.from(samples, (sample) => {
    const size = Math.min(Math.abs(sample) + BIAS, FULL_SCALE)
    const exponent = 24 - Math.clz32(size)
    return ~((sample < 0 ? 0x80 : 0) | (exponent << 4) | ((size >> (exponent + 3)) & 0x0f))
  })
}

/** Mixes one frame of everybody who speaks at once; if nobody does, it is silence. */
export function mix(frames: Int16Array[]): Int16Array {
  return new Int16Array(FRAME_SAMPLES).map((_, index) => {
    const sum = frames.reduce((total, frame) => total + (frame[index] ?? 0), 0)
    return Math.max(-FULL_SCALE, Math.min(FULL_SCALE, sum))
  })
}

/** The loudness of samples, from 0 for silence to 1: the root of the mean square. */
export function levelOf(samples: Int16Array): number {
  const energy = samples.reduce((sum, sample) => sum + sample * sample, 0)
  return Math.sqrt(energy / Math.max(samples.length, 1)) / FULL_SCALE
}

export function toWav(samples: Int16Array): Buffer {
  const file = Buffer.alloc(44 + samples.byteLength)
  file.write('RIFF', 0)
  file.writeUInt32LE(file.length - 8, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  // In the header of a WAV file this says: plain samples, one channel.
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(SAMPLE_RATE, 24)
  file.writeUInt32LE(SAMPLE_RATE * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  file.writeUInt32LE(samples.byteLength, 40)
  samples.forEach((sample, index) => file.writeInt16LE(sample, 44 + 2 * index))
  return file
}

/**
 * Makes an MP3 file. Its bit rate is constant, so that a player knows the length without a header, which can't be
 * written to a pipe.
 */
export const toMp3 = (samples: Int16Array): Promise<Buffer> =>
  convert(toWav(samples), '-f wav -i pipe:0 -ar 22050 -b:a 32k -f mp3 pipe:1')
