// Keys as the user's keyboard names them.

export const isMac = /mac/i.test(globalThis.navigator.userAgent)

const control = isMac ? '⌘' : 'Ctrl'
const alt = isMac ? '⌥' : 'Alt'
const enter = isMac ? '↩' : 'Enter'

const labels: Record<string, string> = {
  ctrl: control,
  control,
  cmd: control,
  command: control,
  meta: control,
  mod: control,
  alt,
  option: alt,
  shift: isMac ? '⇧' : 'Shift',
  enter,
  return: enter,
  space: 'Space',
  up: '↑',
  down: '↓',
  left: '←',
  right: '→',
}

export function keyLabel(name: string): string {
  return labels[name.toLowerCase()] ?? (name.length === 1 ? name.toUpperCase() : name)
}
