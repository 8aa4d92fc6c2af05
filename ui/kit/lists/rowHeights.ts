// The kinds of `ListRow` and their heights in pixels, which `VirtualRows` needs as numbers.

export const ROW_HEIGHTS = {
  conversation: 71,
  /** A conversation in a collapsed pane. */
  compact: 71,
  /** With a line above the name. */
  meeting: 71,
  /** With a line below the second. */
  ticket: 80,
  call: 60,
  directory: 55,
  member: 40,
  link: 34,
} as const

export type RowKind = keyof typeof ROW_HEIGHTS
