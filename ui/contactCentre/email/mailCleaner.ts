// Has strangers' mails cleaned in a frame without an origin: browsers give that a process of its own, so a mail that takes
// seconds doesn't hold up the page, which gets nothing before it is clean.
import { promiseTimeout } from '@vueuse/core'
import { onWatcherCleanup, shallowRef, watch, type ShallowRef } from 'vue'
import type { CleaningRequest } from '#ui/contactCentre/email/cleaningFrame.ts'
import script from '#ui/contactCentre/email/cleaningFrame.ts?worker&url'
import { services, type Services } from '#ui/contactCentre/email/cleaningServices.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { surroundings } from '#ui/foundation/texts/cleanMail.ts'

/** A frame that has loaded tells so within this time, or its script is missing. */
const READY_MS = 3000

interface Cleaner {
  frame: HTMLIFrameElement
  /**
   * This port leads straight to the frame. What is sent to the frame's window goes through the browser, which takes
   * many times as long for a long mail.
   */
  requests: MessagePort
}

let cleaner: Promise<Cleaner | undefined> | undefined

/** Opens the frame. Resolves to nothing where the script can't be had, as from a development server. */
function openCleaner(): Promise<Cleaner | undefined> {
  const frame = document.createElement('iframe')
  frame.hidden = true
  frame.sandbox.value = 'allow-scripts'
  const { href } = new URL(script, location.href)
  frame.srcdoc = `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; script-src ${href}; style-src 'unsafe-inline'">
<script src="${href}">\x3C/script>`
  const { promise, resolve } = Promise.withResolvers<Cleaner | undefined>()
  const hear = ({ source, ports: [requests] }: MessageEvent) => {
    if (requests && source === frame.contentWindow) resolve({ frame, requests })
  }
  addEventListener('message', hear)
  void promise.then(() => removeEventListener('message', hear))
  frame.addEventListener('load', () => setTimeout(resolve, READY_MS))
  document.body.append(frame)
  return promise
}

/**
 * How long the frame may be silent. It shares its process with the mails that show, and goes with it if one of them
 * takes too much memory. Browsers tell nobody, so a silent frame is replaced.
 */
const SILENCE_MS = 20_000
const MOST_TRIES = 3

async function clean<Name extends keyof Services>(
  service: Name,
  html: string,
  tries = 1,
): Promise<ReturnType<Services[Name]>> {
  const asked = (cleaner ??= openCleaner())
  // The frame's script may hang on a dead network for minutes. The page then cleans the mail itself.
  const opened = await Promise.race([asked, promiseTimeout(SILENCE_MS)])
  if (!opened) return services[service](html) as ReturnType<Services[Name]>
  const { port1: port, port2 } = new MessageChannel()
  const { promise, resolve, reject } = Promise.withResolvers<ReturnType<Services[Name]>>()
  const silence = setTimeout(() => {
    port.close()
    opened.frame.remove()
    if (cleaner === asked) cleaner = undefined
    if (tries < MOST_TRIES) resolve(clean(service, html, tries + 1))
    else reject(new Error('The mail could not be cleaned'))
  }, SILENCE_MS)
  port.onmessage = ({ data }: MessageEvent<ReturnType<Services[Name]>>) => {
    clearTimeout(silence)
    port.close()
    resolve(data)
  }
  opened.requests.postMessage({ service, html, surroundings } satisfies CleaningRequest, [port2])
  return promise
}

/** Cleans a mail for the editor, or as a part of another mail. */
export const cleanParts = (html: string): Promise<ReturnType<Services['parts']>> => clean('parts', html)

/**
 * How many cleaned mails are remembered, the newest ones. A mail comes through several doors, and again as the reader
 * scrolls.
 */
const REMEMBERED = 100
const cleaned = new Map<string, string>()
onEnd('user', () => cleaned.clear())

/** Cleans a mail as a page of its own, which is undefined until it is clean. */
export function useCleanMail(html: () => string | undefined): Readonly<ShallowRef<string | undefined>> {
  const page = shallowRef<string>()
  watch(
    html,
    async (raw) => {
      if (raw === undefined) return
      page.value = cleaned.get(raw)
      if (page.value !== undefined) return
      const superseded = new AbortController()
      onWatcherCleanup(() => superseded.abort())
      const found = await clean('page', raw)
      const [oldest] = cleaned.keys()
      if (cleaned.size >= REMEMBERED && oldest !== undefined) cleaned.delete(oldest)
      cleaned.set(raw, found)
      if (!superseded.signal.aborted) page.value = found
    },
    { immediate: true },
  )
  return page
}
