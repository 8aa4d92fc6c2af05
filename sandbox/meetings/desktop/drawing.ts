// The desktop as pixels: what somebody has typed on it, the keys they hold, and where their pointer is.
import { readFileSync } from 'node:fs'
import { gunzipSync } from 'node:zlib'
import { CLOCK, GLYPH, GLYPHS, NOTES, SCREEN, STATUS } from './measures.ts'

export interface DesktopState {
  text: string
  status: string
  pointer: { x: number; y: number } | undefined
}

const read = (name: string) => gunzipSync(readFileSync(new URL(`${name}.gz`, import.meta.url)))
const CELL = GLYPH.width * GLYPH.height

let pixels: { desktop: Buffer; characters: Buffer } | undefined

/** Draws a whole frame: first the brightness of all pixels, then their colours. */
export function drawDesktop({ text, status, pointer }: DesktopState): Buffer {
  pixels ??= { desktop: read('desktop.yuv'), characters: read('characters.y') }
  const { characters } = pixels
  const frame = Buffer.from(pixels.desktop)

  /** @param hidden the brightness that lets the desktop through */
  const drawCell = (cell: number, left: number, top: number, hidden?: number) => {
    for (let y = Math.max(0, -top); y < GLYPH.height && top + y < SCREEN.height; y++)
      for (let x = Math.max(0, -left); x < GLYPH.width && left + x < SCREEN.width; x++) {
        const bright = characters[cell * CELL + y * GLYPH.width + x] ?? 0
        if (bright !== hidden) frame[(top + y) * SCREEN.width + left + x] = bright
      }
  }
  const write = (line: string, left: number, top: number) => {
    for (const [at, character] of Array.from(line).entries()) {
      const known = (character.codePointAt(0) ?? 0) - GLYPHS.first
      const cell = known >= 0 && known < GLYPHS.count ? known : '?'.charCodeAt(0) - GLYPHS.first
      drawCell(cell, left + at * GLYPH.width, top)
    }
  }

  const lines = text.split('\n').flatMap((line) => cut(line, NOTES.columns))
  for (const [row, line] of lines.slice(-NOTES.rows).entries())
    write(line, NOTES.left, NOTES.top + row * GLYPH.height)
  write(status.slice(0, STATUS.columns), STATUS.left, STATUS.top)
  // The clock also shows that the picture is alive.
  write(new Date().toTimeString().slice(0, CLOCK.columns), CLOCK.left, CLOCK.top)
  if (pointer) drawCell(GLYPHS.count, pointer.x, pointer.y, characters.at(-1))
  return frame
}

function cut(line: string, columns: number): string[] {
  const characters = Array.from(line)
  const rows = Math.max(1, Math.ceil(characters.length / columns))
  return Array.from({ length: rows }, (_, row) =>
    characters.slice(row * columns, (row + 1) * columns).join(''),
  )
}
