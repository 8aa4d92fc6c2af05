// The frames with the queues' feedback forms. A frame that leaves the page loads anew, and what was written in it is gone, so
// each waits out of sight, beside all screens, as long as its call is there.
import { effectScope, watch } from 'vue'
import { logger } from '#ui/foundation/logger.ts'
import { store } from '#ui/state/store.ts'

const frames = new Map<string, HTMLIFrameElement>()

/**
 * The calls in whose form the user was after it was last sent, or after they chose not to send it. What they wrote there can't
 * be read from here.
 */
const entered = new Set<string>()
window.addEventListener('blur', () => {
  // The frame has the focus only after this event.
  setTimeout(() => {
    for (const [uid, frame] of frames) if (document.activeElement === frame) entered.add(uid)
  })
})

export const wasFormEntered = (uid: string): boolean => entered.has(uid)
export const settleForm = (uid: string): void => void entered.delete(uid)

const originOf = ({ src }: HTMLIFrameElement) => new URL(src).origin

/** Asks the form's page to send what was written. The page answers with a message how that went. */
export function submitForm(uid: string): void {
  const frame = frames.get(uid)
  if (frame?.contentWindow) frame.contentWindow.postMessage({ action: 'submit' }, originOf(frame))
  else logger.app.error('Iframe is not available or not loaded')
}

/**
 * Finds the call whose form has sent a message. In a browser this page has the PBX's origin, too, so that alone doesn't tell.
 */
export function callOfForm({ source, origin }: MessageEvent): string | undefined {
  const speaks = ([, frame]: [string, HTMLIFrameElement]) =>
    source !== null && source === frame.contentWindow && origin === originOf(frame)
  return [...frames].find(speaks)?.[0]
}

const waiting = document.createElement('div')
waiting.hidden = true

const isCallThere = (uid: string) => {
  const { callSessions, interruptedCalls } = store.state.callmanager
  return [...callSessions, ...interruptedCalls].some(({ call }) => call.uid === uid)
}

function makeFrame(uid: string, address: string): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  frame.src = address
  frames.set(uid, frame)
  const watching = effectScope(true)
  const end = () => {
    watching.stop()
    frames.delete(uid)
    settleForm(uid)
    frame.remove()
  }
  watching.run(() => watch(() => isCallThere(uid), end))
  return frame
}

/** Gives the call's frame its place. The frame keeps its first address, since another session's would load it anew. */
export function showFrame(uid: string, address: string, place: Element): HTMLIFrameElement {
  const frame = frames.get(uid) ?? makeFrame(uid, address)
  // Only a frame that is on the page already can be moved without loading anew.
  if (frame.isConnected && 'moveBefore' in place) place.moveBefore(frame, null)
  else place.append(frame)
  return frame
}

export function hideFrame(frame: HTMLIFrameElement): void {
  if (!waiting.isConnected) document.body.append(waiting)
  if (frame.isConnected && 'moveBefore' in waiting) waiting.moveBefore(frame, null)
}
