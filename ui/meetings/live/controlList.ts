// What the lists above a meeting's controls are made of.

export interface ControlEntry {
  /** For a device: others may come before it while the list is open. */
  id?: string
  text: string
  choose: () => unknown
  /** With a check mark. */
  selected?: boolean
  disabled?: boolean
}

/** Groups of entries. One without a heading has a line above it. */
export type ControlList = { heading?: string; entries: ControlEntry[] }[]

/** Systems put maker and numbers behind a device's name. */
export const shortDeviceName = (label: string): string => label.replace(/\s*\([^)]*\)\s*/g, '').trim()
