// Contrast themes take away every shadow, so a shadow would hide the focus from those who need to see it most.
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const ui = join(import.meta.dirname, '../..')

test('the ring around what has the focus is an outline or a border', () => {
  const files = globSync('**/*.{vue,css}', { cwd: ui })
  expect(files).toContain(join('kit', 'lists', 'listRow.css'))
  const shadows = files.filter((file) =>
    /box-shadow:[^;]*\dpx\s+var\(--focus\)/.test(readFileSync(join(ui, file), 'utf8')),
  )
  expect(shadows).toEqual([])
})
