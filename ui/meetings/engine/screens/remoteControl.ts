// Remote control: the user works on the screen of somebody else, who allows it and can take it back.
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'
import type { MediaRoom } from '#ui/meetings/engine/room/mediaRoom.ts'
import { mayReadClipboard } from '#ui/meetings/engine/screens/clipboardQuestion.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import type { ScreenEvent } from '#ui/meetings/media.wire.ts'
import { pinia } from '#ui/state/pinia.ts'

/** What the user does with pointer and keys on the other's screen. */
export type RemoteInput = Extract<ScreenEvent, { type: 'mouse' | 'key' }>

const screens = useScreensStore(pinia)

/**
 * Sends an event to one participant through the room of shared screens. Resolves once the room has passed it on, or has
 * failed to.
 */
export function tellPeer(room: MediaRoom, peer: string, data: ScreenEvent): Promise<void> {
  const isInput = data.type === 'mouse' || data.type === 'key'
  return room
    .tell('ssEvent', { peer, data, ...(!isInput && { notification: 'true' }) })
    .catch((error: unknown) =>
      logger.media.warn('A participant was not told', { type: data.type, error: String(error) }),
    )
}

export class RemoteControl {
  readonly #room: MediaRoom
  /** The presenter whom the user has asked for control. Only this person can give or take it. */
  #asked = ''
  /** Whether the user lets the clipboard be read, which is asked once for each share. */
  #mayReadClipboard: Promise<boolean> | undefined
  #share = new AbortController()
  #lastClipboardText = ''

  constructor(room: MediaRoom) {
    this.#room = room
  }

  ask(): void {
    this.#asked = screens.presenterUuid
    this.#tell({ type: 'request_control' })
  }

  take(from: string, event: ScreenEvent): void {
    if (!['grant_control', 'remove_control', 'shareClipboard'].includes(event.type)) return
    if (!from || from !== this.#asked) {
      logger.media.warn('Ignoring ssEvent from a peer who was not asked', { type: event.type, from })
      return
    }
    if (event.type === 'grant_control') {
      screens.hasRemoteControl = true
      toast.info(t('meeting.remote-control-granted'), { timeout: 2000 })
    } else if (event.type === 'shareClipboard') screens.shareClipboardGranted = Boolean(event.enabled)
    else screens.$patch({ hasRemoteControl: false, shareClipboardGranted: false })
    // Sending the clipboard may open a question. Users who are writing elsewhere are asked only when they go to the shared
    // screen.
    if (!focusedTextField()) void this.sendClipboard()
  }

  /** Sends pointer and keys, but only while the user is in control. */
  send(input: RemoteInput): void {
    if (screens.hasRemoteControl) this.#tell(input)
  }

  /** Sends what the user has copied, so that they can paste it on the other's screen, if both sides allow that. */
  async sendClipboard(): Promise<void> {
    const isAllowed = () => screens.hasRemoteControl && screens.shareClipboardGranted
    if (!isAllowed()) return
    const answer = (this.#mayReadClipboard ??= mayReadClipboard(this.#share.signal))
    if (!(await answer)) return
    try {
      const text = await navigator.clipboard.readText()
      // Somebody else may be presenting by now.
      if (!isAllowed() || answer !== this.#mayReadClipboard || !text || text === this.#lastClipboardText)
        return
      this.#lastClipboardText = text
      this.#tell({ type: 'clipboard', text })
    } catch (error) {
      logger.media.info('Failed to read clipboard data', { error: String(error) })
    }
  }

  /** Ends the control, since the screen is no longer shared. */
  end(): void {
    this.#share.abort()
    this.#share = new AbortController()
    this.#asked = ''
    this.#mayReadClipboard = undefined
    this.#lastClipboardText = ''
    screens.$patch({ hasRemoteControl: false, shareClipboardGranted: false })
  }

  #tell(data: ScreenEvent): void {
    void tellPeer(this.#room, this.#asked, data)
  }
}
