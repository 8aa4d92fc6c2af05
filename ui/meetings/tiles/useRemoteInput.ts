// Sends pointer, wheel and keys over a shared screen to the computer that shares it. Whatever happens here, no key or
// button stays pressed there.
import { useEventListener } from '@vueuse/core'
import { computed, onBeforeUnmount, watch, type ShallowRef } from 'vue'
import { isFocusHeld } from '#ui/kit/keys/user.ts'
import { isMac } from '#ui/kit/keys/keyLabels.ts'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'
import { sendClipboardText, sendRemoteInput } from '#ui/meetings/engine/screens/index.ts'
import { getKeysym, getMouseButton, MouseButton } from '#ui/meetings/tiles/keysyms.ts'
import { placeIn } from '#ui/meetings/tiles/pointerPlace.ts'

const MOUSE_THROTTLE_MS = 40

/** @param isOn whether the user is in control, and this is where they use it */
export function useRemoteInput(
  view: Readonly<ShallowRef<HTMLElement | null>>,
  video: Readonly<ShallowRef<HTMLVideoElement | null>>,
  isOn: () => boolean,
): void {
  /**
   * The keys that are pressed there, by their place on the keyboard: a key's character may be another one when it is let
   * go.
   */
  const keys = new Map<string, number>()
  /**
   * What was pressed after a dead key, such as an accent. Unless this is prevented, the browser makes one character of
   * both, and sends it as typed text.
   */
  let accented: { code: string; key: number | undefined } | undefined
  const buttons = new Set<number>()
  let lastPlace = { x: 0, y: 0 }
  let lastMove = -Infinity
  let wheel: { x: number; y: number; timer: ReturnType<typeof setTimeout> } | undefined

  function releaseKey(code: string): void {
    const key = keys.get(code)
    if (key && keys.delete(code)) sendRemoteInput({ type: 'key', key, pressed: 0 })
  }
  /** Presses a key there and lets it go at once, since the browser doesn't tell when a typed character is let go. */
  function typeKey(key: number | undefined): void {
    accented = undefined
    if (!key) return
    for (const pressed of [1, 0] as const) sendRemoteInput({ type: 'key', key, pressed })
  }
  function releaseButton(button: number): void {
    if (buttons.delete(button)) sendRemoteInput({ type: 'mouse', ...lastPlace, button, pressed: false })
  }
  function releaseAll(): void {
    for (const code of keys.keys()) releaseKey(code)
    for (const button of buttons) releaseButton(button)
    clearTimeout(wheel?.timer)
    wheel = undefined
    accented = undefined
  }

  /** Keeps an event from having an effect on this page. */
  function keep(event: Event): void {
    event.preventDefault()
    event.stopPropagation()
  }
  /** Remembers the pointer's place. Returns false while there is no picture. */
  function follow(event: MouseEvent): boolean {
    keep(event)
    const place = video.value && placeIn(video.value, video.value.getBoundingClientRect(), event)
    if (place) lastPlace = place
    return !!place
  }

  const target = computed(() => (isOn() ? view.value : null))

  useEventListener(target, 'pointerdown', ({ pointerId }: PointerEvent) =>
    // With the pointer captured, a button that is let go outside is heard of here, too.
    view.value?.setPointerCapture(pointerId),
  )
  useEventListener(target, 'mousedown', (event: MouseEvent) => {
    const isThere = follow(event)
    view.value?.focus({ preventScroll: true })
    const button = getMouseButton(event)
    if (!isThere) return
    buttons.add(button)
    sendRemoteInput({ type: 'mouse', ...lastPlace, button, pressed: true })
  })
  useEventListener(target, 'mouseup', (event: MouseEvent) => {
    follow(event)
    releaseButton(getMouseButton(event))
  })
  useEventListener(target, 'mousemove', (event: MouseEvent) => {
    // No button is pressed any more: the system may have kept a release for itself.
    if (event.buttons === 0) for (const button of buttons) releaseButton(button)
    if (event.timeStamp - lastMove < MOUSE_THROTTLE_MS) return
    lastMove = event.timeStamp
    if (follow(event))
      sendRemoteInput({ type: 'mouse', ...lastPlace, button: MouseButton.Undefined, pressed: false })
  })
  useEventListener(
    target,
    'wheel',
    (event: WheelEvent) => {
      keep(event)
      wheel ??= { x: 0, y: 0, timer: setTimeout(sendWheel, MOUSE_THROTTLE_MS) }
      wheel.x -= event.deltaX
      wheel.y -= event.deltaY
    },
    { passive: false },
  )
  function sendWheel(): void {
    if (wheel) sendRemoteInput({ type: 'mouse', wheelX: wheel.x, wheelY: wheel.y })
    wheel = undefined
  }
  useEventListener(target, ['contextmenu', 'dblclick', 'auxclick'], keep)

  useEventListener(target, 'keydown', (event: KeyboardEvent) => {
    const { code, key, altKey, ctrlKey, metaKey, repeat } = event
    const keysym = getKeysym(event)
    if (key === 'Dead' || (accented && key.length === 1 && !ctrlKey && !metaKey)) {
      event.stopPropagation()
      accented = { code, key: keysym }
      return
    }
    if (!keysym) return
    keep(event)
    if (repeat) return
    // AltGr, or Option on a Mac, has only helped to make this character. Let go there, it can't turn it into another one.
    if (key.length === 1 && (event.getModifierState('AltGraph') || (isMac && altKey)))
      for (const helper of ['ControlLeft', 'AltLeft', 'AltRight']) releaseKey(helper)
    releaseKey(code)
    keys.set(code, keysym)
    sendRemoteInput({ type: 'key', key: keysym, pressed: 1 })
  })
  useEventListener(target, 'keypress', (event: KeyboardEvent) => {
    keep(event)
    typeKey(getKeysym(event))
  })
  useEventListener(target, 'keyup', (event: KeyboardEvent) => {
    // The browser has made no character of the accent and this letter, so the letter is sent alone.
    if (accented?.key && accented.code === event.code) typeKey(accented.key)
    if (keys.has(event.code)) keep(event)
    releaseKey(event.code)
    // While Command is held, macOS doesn't tell of other keys that are let go.
    if (event.key === 'Meta') releaseAll()
  })
  useEventListener(target, 'focusin', () => {
    // A caret that is left in a text field would still get dictated words and emojis.
    getSelection()?.removeAllRanges()
    void sendClipboardText()
  })
  useEventListener(target, 'focusout', releaseAll)

  watch(
    target,
    (element) => {
      releaseAll()
      // Users who are writing elsewhere go on writing there.
      if (element && !focusedTextField() && !isFocusHeld()) element.focus({ preventScroll: true })
    },
    { immediate: true, flush: 'post' },
  )
  onBeforeUnmount(releaseAll)
}
