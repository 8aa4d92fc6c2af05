// Tells which cameras, microphones and connections a page has open, and whether it hears the meeting.
import type { BrowserContext, Page } from 'playwright-core'

type Opened = MediaStreamTrack | RTCPeerConnection

/** Notes what a page opens. To be called before the page opens, for `countOpenDevices` and `hears`. */
export const keepDevices = (context: BrowserContext): Promise<unknown> =>
  context.addInitScript(() => {
    const opened: Opened[] = []
    const capture = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await capture(constraints)
      opened.push(...stream.getTracks())
      return stream
    }
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration)
        opened.push(this)
      }
    }
    Object.assign(window, { opened })
  })

export const countOpenDevices = (page: Page): Promise<number> =>
  page.evaluate(() => {
    const { opened } = window as unknown as { opened: Opened[] }
    const isOpen = (one: Opened) =>
      one instanceof MediaStreamTrack ? one.readyState === 'live' : one.signalingState !== 'closed'
    return opened.filter(isOpen).length
  })

/**
 * Gives the page a microphone that hums. The fake one beeps only once a second, and a moment in which it is wrongly open
 * could go unheard.
 */
export async function hum(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => {
    const capture = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = (constraints) => {
      if (!constraints?.audio) return capture(constraints)
      const audio = new AudioContext()
      const output = audio.createMediaStreamDestination()
      const note = audio.createOscillator()
      note.connect(output)
      note.start()
      return Promise.resolve(output.stream)
    }
  })
  await keepDevices(context)
}

/** Whether the page hears the meeting right now. It needs `keepDevices`. */
export const hears = (page: Page): Promise<boolean> =>
  page.evaluate(async () => {
    const { opened } = window as unknown as { opened: unknown[] }
    const tracks = opened
      .flatMap((one) => (one instanceof RTCPeerConnection ? one.getReceivers() : []))
      .flatMap(({ track }) => (track.kind === 'audio' && track.readyState === 'live' ? track : []))
    const context = new AudioContext()
    const analyser = new AnalyserNode(context)
    for (const track of tracks) context.createMediaStreamSource(new MediaStream([track])).connect(analyser)
    await new Promise((resolve) => setTimeout(resolve, 100))
    const samples = new Float32Array(analyser.fftSize)
    analyser.getFloatTimeDomainData(samples)
    await context.close()
    return Math.max(...samples) > 0.02
  })
