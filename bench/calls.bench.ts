// How soon an answered call is heard, and whether calls leave anything behind in the page's memory.
import assert from 'node:assert/strict'
import type { Page } from 'playwright-core'
import { ratio, type Figure } from '#bench/figure.ts'
import { installSteps } from '#bench/inPage.ts'
import { leftovers } from '#bench/leftovers.ts'
import { NOTHING_LEFT, Phone } from '#e2e/calls/phone.ts'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import { AudioLink } from '#sandbox/telephony/media/audioLink.ts'
import { FRAME_MS, FRAME_SAMPLES } from '#sandbox/telephony/media/sound.ts'

declare global {
  /** Milliseconds from now until the page's one connection has played a packet. */
  var untilFirstPacket: () => Promise<number>
  var sendAnswer: (sdp: string) => Promise<void>
}

/**
 * The browser lists a synchronization source once sound from it has been played; until then the
 * length is 0 or undefined, and the wait goes on. It looks at the first connection alone, so an
 * earlier one must be gone before the next measurement.
 */
function installStopwatch(): void {
  globalThis.untilFirstPacket = () =>
    until(() => [...probe.connections][0]?.getReceivers()[0]?.getSynchronizationSources().length)
}

/** The milliseconds from the click on a call's card until the caller is heard. */
async function answerCall(stage: Stage, { page, email }: Phone): Promise<number> {
  const caller = stage.sandbox.control.calls.ring(email)
  const ms = await page.evaluate(async () => {
    const button = () => document.querySelector<HTMLElement>('.call-card .answer')
    // The card and the ringtone have to be there first, so that the time holds the answering and
    // not the arrival of the call.
    await until(() => button() && probe.leftovers().sounds.includes('ringtone'))
    // Begun before the click, so that the work of the click's own handler counts too.
    const measured = untilFirstPacket()
    button()?.click()
    return measured
  })
  caller.hangUp()
  // Without this wait, the next measurement could find the connection of this call and end too
  // early.
  await page.evaluate(() => until(() => !probe.connections.size && !document.querySelector('.call-card')))
  return ms
}

/**
 * Kept outside the functions because sendAnswer is exposed to the page once, while every bare call
 * opens a new link. The exposed function looks here for the current one.
 */
let link: AudioLink | undefined

/** The same for a call that the page answers with the browser's own WebRTC alone. */
async function answerBare(page: Page): Promise<number> {
  link = await AudioLink.open()
  // The sound already runs before the page gets the offer, so the measured time holds no wait for
  // a sender to begin.
  const sending = setInterval(() => link?.send(new Int16Array(FRAME_SAMPLES).fill(1000)), FRAME_MS)
  const ms = await page.evaluate(
    async (sdp) => {
      // No connection exists yet, so the time also covers making one and opening the microphone.
      // The offer is not in it: it is awaited before the page is called.
      const measured = untilFirstPacket()
      const connection = new RTCPeerConnection()
      const microphone = await navigator.mediaDevices.getUserMedia({ audio: true })
      for (const track of microphone.getTracks()) connection.addTrack(track)
      await connection.setRemoteDescription({ type: 'offer', sdp })
      // Without an argument, the browser creates the answer itself, since a remote offer is set.
      await connection.setLocalDescription()
      const speaker = new Audio()
      speaker.srcObject = new MediaStream(connection.getReceivers().map(({ track }) => track))
      // These have to run side by side: the first packet can't be heard until the answer has
      // reached the other end and the speaker plays.
      await Promise.all([sendAnswer(connection.localDescription?.sdp ?? ''), speaker.play(), measured])
      for (const track of microphone.getTracks()) track.stop()
      speaker.srcObject = null
      connection.close()
      return measured
    },
    await link.offer(),
  )
  clearInterval(sending)
  link.close()
  return ms
}

/**
 * The calls add to those made before: 5 and then 45 give the heap after 50. The check for
 * leftovers comes first, so a call that has not been cleared away fails here instead of blurring
 * the figure.
 */
async function heapAfter(calls: number, stage: Stage, phone: Phone): Promise<number> {
  for (let call = 0; call < calls; call++) await answerCall(stage, phone)
  // After a call, the program watches the places of the cards for a moment longer.
  await phone.page.evaluate(() => until(() => !probe.leftovers().timers))
  assert.deepEqual(await phone.leftovers(), NOTHING_LEFT)
  return (await leftovers(phone.page)).heap
}

export default async function measure(): Promise<Figure[]> {
  const stage = await Stage.open()
  try {
    const nora = await Phone.signIn(stage, 'nora')
    await nora.page.evaluate(installSteps)
    await nora.page.evaluate(installStopwatch)
    await nora.page.exposeFunction('sendAnswer', (sdp: string) => link?.takeAnswer(sdp))
    // What the page loads once, during its first calls, is thus in both heap figures. The bare
    // connections come after them, so as not to add to the heap.
    const early = await heapAfter(5, stage, nora)
    const late = await heapAfter(45, stage, nora)
    const speed = await ratio(
      9,
      () => answerCall(stage, nora),
      () => answerBare(nora.page),
    )
    return [
      { name: 'answer to first audio packet, against a bare connection', value: speed, atMost: 1.5 },
      { name: 'heap after 50 calls, against that after 5', value: late / early, atMost: 1.1 },
    ]
  } finally {
    await stage.close()
    await closeSharedBrowser()
  }
}
