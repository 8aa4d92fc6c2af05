// The user works on the screen of somebody else, who allows it and takes it back.
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'
import type { MediaRoom } from '#ui/meetings/engine/room/mediaRoom.ts'
import { mayReadClipboard } from '#ui/meetings/engine/screens/clipboardQuestion.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import type { ScreenEvent } from '#ui/meetings/media.wire.ts'
import { pinia } from '#ui/state/pinia.ts'

/** What the user does there with pointer and keys. */
export type RemoteInput = Extract<ScreenEvent, { type: 'mouse' | 'key' }>

const screens = useScreensStore(pinia)

/** To one participant, beside the shared screens. Resolves once the room has passed it on, or can't. */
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
  /** The presenter whom the user has asked for control. What others say of it doesn't count. */
  #asked = ''
  /** The user's answer, once for each share. */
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
    // It may ask first. Whoever is writing elsewhere is asked once they go to that screen.
    if (!focusedTextField()) void this.sendClipboard()
  }

  /** Only while the user is in control, so whatever comes too late is lost. */
  send(input: RemoteInput): void {
    if (screens.hasRemoteControl) this.#tell(input)
  }

  /** What the user has copied can be pasted there, if both sides allow it. */
  async sendClipboard(): Promise<void> {
    const isAllowed = () => screens.hasRemoteControl && screens.shareClipboardGranted
    if (!isAllowed()) return
    const answer = (this.#mayReadClipboard ??= mayReadClipboard(this.#share.signal))
    if (!(await answer)) return
    try {
      const text = await navigator.clipboard.readText()
      // The presenter may be another one by now.
      if (!isAllowed() || answer !== this.#mayReadClipboard || !text || text === this.#lastClipboardText)
        return
      this.#lastClipboardText = text
      this.#tell({ type: 'clipboard', text })
    } catch (error) {
      logger.media.info('Failed to read clipboard data', { error: String(error) })
    }
  }

  /** That screen is no longer shared. */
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
