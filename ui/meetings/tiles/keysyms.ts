// How the computers of others name keys and mouse buttons: by the keysyms of X11, and from 1.

export const MouseButton = { Undefined: 0, Left: 1, Middle: 2, Right: 3, Back: 4, Forward: 5 } as const

/** In the browser's order. */
const buttons = [
  MouseButton.Left,
  MouseButton.Middle,
  MouseButton.Right,
  MouseButton.Back,
  MouseButton.Forward,
]

export const getMouseButton = ({ button }: MouseEvent): number => buttons[button] ?? MouseButton.Undefined

/** Keys that give no character. Locks are none of them: what is typed comes as this keyboard makes it. */
const htmlKeys: Record<string, number> = {
  Backspace: 0xff08,
  Tab: 0xff09,
  Enter: 0xff0d,
  Pause: 0xff13,
  Escape: 0xff1b,
  Home: 0xff50,
  ArrowLeft: 0xff51,
  ArrowUp: 0xff52,
  ArrowRight: 0xff53,
  ArrowDown: 0xff54,
  PageUp: 0xff55,
  PageDown: 0xff56,
  End: 0xff57,
  PrintScreen: 0xff61,
  Insert: 0xff63,
  ContextMenu: 0xff67,
  Shift: 0xffe1,
  Control: 0xffe3,
  Alt: 0xffe9,
  Meta: 0xffeb,
  Delete: 0xffff,
  ...Object.fromEntries(Array.from({ length: 12 }, (_, at) => [`F${at + 1}`, 0xffbe + at])),
}

/** Each has a second one at the right, with the next number. */
const modifiers = ['Shift', 'Control', 'Alt', 'Meta']

/** Western characters are their own keysyms, all others stand behind this. */
const UNICODE = 0x1000000

/** The character decides, not the key's place: on a German keyboard Z and Y have changed theirs. */
export function getKeysym({ key, location }: KeyboardEvent): number | undefined {
  const [character = '', ...more] = key
  const code = character.codePointAt(0)
  if (code !== undefined && more.length === 0) return code < 0x100 ? code : UNICODE + code
  const keysym = htmlKeys[key]
  const isRight = location === KeyboardEvent.DOM_KEY_LOCATION_RIGHT && modifiers.includes(key)
  return keysym && (isRight ? keysym + 1 : keysym)
}
