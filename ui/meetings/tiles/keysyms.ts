// How keys and mouse buttons are named for the computer that shares its screen: keys by the keysyms of X11, buttons by
// numbers from 1.

export const MouseButton = { Undefined: 0, Left: 1, Middle: 2, Right: 3, Back: 4, Forward: 5 } as const

/** The mouse buttons in the order of the browser's numbers. */
const buttons = [
  MouseButton.Left,
  MouseButton.Middle,
  MouseButton.Right,
  MouseButton.Back,
  MouseButton.Forward,
]

export const getMouseButton = ({ button }: MouseEvent): number => buttons[button] ?? MouseButton.Undefined

/**
 * Keys that give no character. Caps Lock and the like are left out, since characters are sent as this keyboard makes them.
 */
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

/** These keys are there twice. The right one has the next number. */
const modifiers = ['Shift', 'Control', 'Alt', 'Meta']

/** Western characters are their own keysyms. All others have this number added to their code. */
const UNICODE = 0x1000000

/**
 * Gives a key's number. It follows from the character, not from the key's place, since on a German keyboard Z and Y have
 * changed places.
 */
export function getKeysym({ key, location }: KeyboardEvent): number | undefined {
  const [character = '', ...more] = key
  const code = character.codePointAt(0)
  if (code !== undefined && more.length === 0) return code < 0x100 ? code : UNICODE + code
  const keysym = htmlKeys[key]
  const isRight = location === KeyboardEvent.DOM_KEY_LOCATION_RIGHT && modifiers.includes(key)
  return keysym && (isRight ? keysym + 1 : keysym)
}
