// Headsets with buttons and lights. A library speaks each vendor's protocol; this keeps it pointed at the user's
// headset and tells it of the calls. It is loaded only for users who have switched the integration on.
import type HeadsetService from 'softphone-vendor-headsets'
import { watch } from 'vue'
import { headsetButtons, type ButtonPress } from '#ui/calls/engine/headset/headsetButtons.ts'
import { EPOS, HeadsetCalls, logFailure, POLY } from '#ui/calls/engine/headset/headsetCalls.ts'
import { isRecord } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'
import { steadyNow } from '#ui/foundation/time/steadyNow.ts'
import type { HeadsetDevice } from '#ui/state/media.ts'
import { readSaved } from '#ui/state/preferences/saved.ts'
import { dispatch, store } from '#ui/state/store.ts'

export const HeadsetConnectionStatus = {
  CHECKING: 'checking',
  RUNNING: 'running',
  NOT_RUNNING: 'notRunning',
  NO_VENDOR: 'noVendor',
} as const

const YEALINK = /yealink/i
/** How long to wait for the library to report on a new choice. It reports nothing when the choice changes nothing for it. */
const REINITIALIZE_MS = 5000
/** So long after the begin or end of a call some headsets may open their microphone by themselves. */
const SELF_OPENING_MS = 3000

const preferences = () => store.state.preferences.audio
const contains = (name: string, part: string) => name.toLowerCase().includes(part.toLowerCase())

/** The library's own talk holds callers' numbers, and is of use only when a headset misbehaves. */
const libraryLog = (line: unknown) => logger.media.debug(`[Headset] ${String(line)}`)

export class HeadsetIntegration {
  /** There only while the integration is on. */
  #headset: HeadsetService | undefined
  #stopWatching: (() => void) | undefined
  readonly #connectedDevices = new Set<string>()
  #reinitializing: ReturnType<typeof setTimeout> | undefined
  #isHeadsetConnecting = false
  #calls: HeadsetCalls | undefined

  /** Follows the user's setting from here on. Does nothing when it does so already. */
  initHeadsetEventListeners(): void {
    this.#stopWatching ??= watch(
      () => preferences().headsetIntegrationEnabled,
      (isEnabled, _, onCleanup) => {
        if (!isEnabled) return
        const use = new AbortController()
        onCleanup(() => use.abort())
        this.#use(use.signal).catch(logFailure)
      },
      { immediate: true },
    )
  }

  unsubscribeFromHeadsetEvents(): void {
    this.#stopWatching?.()
    this.#stopWatching = undefined
  }

  /** Uses another headset. Devices are given by their product names. */
  onHeadsetDeviceChanged(previous: string, device: string): void {
    if (this.#isBusy) return
    // The library keeps its connection when it is pointed at another device of the same vendor.
    if (previous !== device && YEALINK.test(previous) && YEALINK.test(device))
      this.#headset?.activeMicChange('')
    this.#headset?.activeMicChange(device)
  }

  retryConnection(): void {
    this.#headset?.retryConnection(preferences().headsetDevice).catch(logFailure)
  }

  /** The device that the vendor's software really uses; empty while that isn't known. */
  get activeProductName(): string {
    // Null until the vendor's software has answered, whatever its type says.
    const device = this.#vendor?.deviceInfo
    return device?.ProductName ?? ''
  }

  get isMuted(): boolean {
    return !!this.#vendor?.isMuted
  }

  /** Tells the headset again of a call that the PBX has refused to hang up. The headset may have ended it already. */
  keepCall(uid: string): void {
    this.#calls?.tellAnew(uid)
  }

  get #vendor(): HeadsetService['selectedImplementation'] | undefined {
    return this.#headset?.selectedImplementation
  }

  get #isBusy(): boolean {
    return !!this.#reinitializing || this.#isHeadsetConnecting
  }

  /**
   * Whether the headset opens its microphone only because a call has begun or ended. A user who is muted in another call would
   * be heard there.
   */
  #opensByItself({ isMuted }: ButtonPress): boolean {
    return (
      isMuted === false &&
      steadyNow() < (this.#calls?.lastChange ?? 0) + SELF_OPENING_MS &&
      store.state.callmanager.callSessions.some(
        ({ softphone_options: { micMuted, onHold } }) => micMuted && !onHold,
      )
    )
  }

  /** Uses the library until the signal says stop. */
  async #use(signal: AbortSignal): Promise<void> {
    const { default: Service } = await import('softphone-vendor-headsets')
    if (signal.aborted) return
    const log = { debug: libraryLog, log: libraryLog, info: libraryLog, warn: libraryLog, error: libraryLog }
    const headset = Service.getInstance({ logger: log })
    const calls = new HeadsetCalls(headset)
    this.#headset = headset
    this.#calls = calls
    const subscription = headset.headsetEvents$.subscribe((event) => this.#handleHeadsetEvent(event))

    const { hid } = navigator as { hid?: EventTarget }
    const nameOf = (event: Event) => (event as Event & { device: HeadsetDevice }).device.productName
    hid?.addEventListener('connect', (event) => this.#takeConnected(nameOf(event)), { signal })
    hid?.addEventListener('disconnect', (event) => this.#connectedDevices.delete(nameOf(event)), { signal })

    signal.addEventListener('abort', () => {
      calls.stop()
      headset.activeMicChange('')
      subscription.unsubscribe()
      this.#headset = this.#calls = undefined
      this.#connectedDevices.clear()
      this.#setConnectionStatus(HeadsetConnectionStatus.NO_VENDOR)
    })
    if (preferences().headsetDevice) headset.activeMicChange(preferences().headsetDevice)
  }

  #handleHeadsetEvent({ event, payload }: { event: string; payload: unknown }): void {
    const press: ButtonPress = isRecord(payload) ? payload : {}
    const button = headsetButtons[event]
    const isStatus = event === 'deviceConnectionStatusChanged'
    const level = button || isStatus ? 'info' : 'debug'
    logger.media[level]('Headset event', { event_name: event, conversation_id: press.conversationId })
    if (isStatus) this.#setConnectionStatus(String(payload))
    else if (this.#opensByItself(press)) this.#headset?.setMute(true).catch(logFailure)
    else button?.(press, this.#calls?.findPressed(event, press))
    if (button || isStatus) this.#calls?.tell()
  }

  #setConnectionStatus(status: string): void {
    this.#isHeadsetConnecting = status === HeadsetConnectionStatus.CHECKING
    this.#endReinitializing()
    void dispatch('preferences/setHeadsetConnectionStatus', status)
  }

  /** Uses a headset that was plugged in, if it is the user's own, or the only one while none is chosen. */
  #takeConnected(product: string): void {
    this.#connectedDevices.add(product)
    const chosen = preferences().headsetDevice
    const saved = readSaved('audio').headsetDevice
    const preferred = [saved, chosen].find((name) => name && contains(name, product))
    if (preferred) this.#reinitializeHeadset(preferred)
    else if (!chosen && this.#connectedDevices.size === 1) {
      this.#reinitializeHeadset(product)
      void dispatch('preferences/setHeadsetDevice', product)
    }
  }

  #reinitializeHeadset(device: string): void {
    if (this.#isBusy) return
    this.#reinitializing = setTimeout(() => this.#endReinitializing(), REINITIALIZE_MS)
    if (!POLY.test(device) && !EPOS.test(device)) this.#headset?.activeMicChange('')
    this.#headset?.activeMicChange(device)
  }

  #endReinitializing(): void {
    clearTimeout(this.#reinitializing)
    this.#reinitializing = undefined
  }
}

export const headsetIntegration = new HeadsetIntegration()
