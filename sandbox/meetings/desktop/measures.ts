// How the drawn desktop is laid out: `scripts/drawDesktop.ts` draws it, and `drawing.ts` writes on it.

export const SCREEN = { width: 1280, height: 720 } as const

/** The size of a character; all are equally wide. */
export const GLYPH = { width: 12, height: 26 } as const

/** The code of the first drawn character, and how many there are. Behind them comes the pointer. */
export const GLYPHS = { first: 0x20, count: 0x100 - 0x20 } as const

/** Where typed text appears, and the line below it that tells what is held and what came by the clipboard. */
export const NOTES = { left: 104, top: 148, columns: 56, rows: 15 } as const
export const STATUS = { left: 104, top: 574, columns: 56 } as const
export const CLOCK = { left: 1160, top: 686, columns: 8 } as const
