// Converts real recordings with FFmpeg in its process.
import { join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import { convertAudio } from '#host/services/audio.ts'
import { log } from '#host/services/log/log.ts'

vi.mock('electron', async () => {
  const { utilityProcess } = await import('#electron-local/utilityProcess.ts')
  // The source runs in place of the file that the build makes of it.
  const fork = (_: string, args: string[]) =>
    utilityProcess.fork(join(import.meta.dirname, 'ffmpeg.ts'), args)
  return { app: { isPackaged: false }, protocol: {}, utilityProcess: { fork } }
})

beforeAll(() => {
  vi.spyOn(log, 'error').mockReturnValue()
  vi.spyOn(log, 'debug').mockReturnValue()
})

/** A WAV file with a second of a tone. */
function wave(rate: number, channels: number): Uint8Array {
  const data = Int16Array.from({ length: rate * channels }, (_, index) => 9000 * Math.sin(index / 20))
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + data.byteLength, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(channels, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * channels * 2, 28)
  header.writeUInt16LE(channels * 2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(data.byteLength, 40)
  return Buffer.concat([header, Buffer.from(data.buffer)])
}

const channelsAndRate = ({ buffer }: { buffer: Uint8Array }) => {
  const bytes = Buffer.from(buffer)
  const head = bytes.indexOf('OpusHead')
  return head < 0
    ? [bytes.readUInt16LE(22), bytes.readUInt32LE(24)]
    : [bytes.readUInt8(head + 9), bytes.readUInt32LE(head + 12)]
}

test('recordings become mono Ogg Opus, and play again as WAV; several at once don’t mix', async () => {
  const [ogg, wav] = await Promise.all([
    convertAudio(wave(44_100, 2), 'audio/ogg'),
    convertAudio(wave(22_050, 2), 'audio/wav'),
  ])
  expect(ogg.name).toMatch(/^output_[\da-f-]{36}\.ogg$/)
  expect([channelsAndRate(ogg), channelsAndRate(wav)]).toEqual([
    [1, 48_000],
    [2, 22_050],
  ])
  const back = await convertAudio(ogg.buffer, 'audio/wav')
  expect(channelsAndRate(back)).toEqual([1, 48_000])
  expect(back.buffer.length).toBeGreaterThan(90_000)
})

test('a recording that never ends is given up, and the next finds FFmpeg well', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const endless = expect(convertAudio(wave(8000, 1), 'audio/wav')).rejects.toThrow('FFmpeg’s process ended')
  const next = convertAudio(wave(8000, 1), 'audio/wav')
  await vi.advanceTimersByTimeAsync(60_000)
  await endless
  vi.useRealTimers()
  expect(channelsAndRate(await next)).toEqual([1, 8000])
})

test('a playlist in place of audio opens nothing', async () => {
  const playlist = '#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\ninput\n#EXT-X-ENDLIST\n'
  await expect(convertAudio(Buffer.from(playlist), 'audio/wav')).rejects.toThrow('Format not on whitelist')
  await expect(convertAudio(wave(8000, 1), 'audio/mpeg' as never)).rejects.toThrow(
    'Unsupported target MIME type for conversion: audio/mpeg',
  )
})
