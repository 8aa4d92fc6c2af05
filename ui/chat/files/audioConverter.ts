// Turns recordings into Ogg for sending and into WAV for playing: by the host's FFmpeg, in a browser by one in a worker.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import type { OutputType } from '#host/types/data.ts'

export interface ConversionRequest {
  id: string
  fileData: Uint8Array
  fileType: OutputType
}

export interface ConversionAnswer {
  id: string
  success: boolean
  outputFile?: { name: string; data: Uint8Array<ArrayBuffer>; type: OutputType }
  error?: string
}

export class AudioConverter {
  static #instance: AudioConverter | undefined

  readonly #pending = new Map<string, PromiseWithResolvers<Blob>>()
  #worker: Worker | undefined

  /**
   * Gives the one converter. In a browser the first call starts the worker, so that it has loaded when a recording
   * ends.
   */
  static getInstance(): AudioConverter {
    const converter = (this.#instance ??= new AudioConverter())
    if (!desktopAPI) converter.#worker ??= converter.#startWorker()
    return converter
  }

  /** Converts a recording. Audio that has the type already, or whose type isn't known, comes back as it is. */
  async convert(recording: Blob, outputType: OutputType = 'audio/ogg'): Promise<{ blob: Blob }> {
    const { type: mimeType } = recording
    if (mimeType.startsWith(outputType)) return { blob: recording }
    if (!/^audio\/(?:webm|mp4|ogg)/.test(mimeType)) {
      logger.media.warn('Unknown recording MIME type, skipping conversion', { mimeType })
      return { blob: recording }
    }
    const bytes = new Uint8Array(await recording.arrayBuffer())
    if (!desktopAPI) return { blob: await this.#convertAudio(bytes, outputType) }
    const answer = await desktopAPI.convertAudio(bytes, outputType)
    if (!answer.success) throw new Error(String(answer.error))
    return { blob: answer.blob }
  }

  #convertAudio(fileData: Uint8Array, fileType: OutputType): Promise<Blob> {
    const id = crypto.randomUUID()
    const result = Promise.withResolvers<Blob>()
    this.#worker ??= this.#startWorker()
    this.#worker.postMessage({ id, fileData, fileType } satisfies ConversionRequest)
    this.#pending.set(id, result)
    return result.promise
  }

  #startWorker(): Worker {
    const worker = new Worker(new URL('./conversionWorker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<ConversionAnswer>) => this.#take(data))
    worker.addEventListener('error', ({ message }) => {
      logger.media.error('AudioConverter: Worker error', { error: message })
      for (const { reject } of this.#pending.values()) reject(new Error(`Worker error: ${message}`))
      this.#pending.clear()
      // A worker whose script didn't load would never answer again.
      worker.terminate()
      this.#worker = undefined
    })
    return worker
  }

  #take({ id, success, outputFile, error = 'Unknown worker error' }: ConversionAnswer): void {
    const request = this.#pending.get(id)
    this.#pending.delete(id)
    if (!request)
      logger.media.error('AudioConverter: Received message for unknown request ID', { requestId: id })
    else if (success && outputFile) request.resolve(new Blob([outputFile.data], { type: outputFile.type }))
    else request.reject(new Error(error))
  }
}
