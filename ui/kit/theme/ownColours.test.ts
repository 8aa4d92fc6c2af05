// No component holds a colour of its own: it would be wrong in two themes out of three.
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const ui = join(import.meta.dirname, '../..')

const NUMBERS = /#(?:[\da-f]{3,4}){1,2}(?![\w-])|\b(?:rgba?|hsla?|hwb|(?:ok)?l(?:ab|ch))\(\s*[\d.]/i
const NAMES =
  /(?<![\w-])(?:white|black|red|green|blue|yellow|orange|purple|pink|silver|(?:light|dark)?gr[ae]y)(?![\w-])/

/** The declarations of a style sheet or a component, and the attributes that paint, which name a colour. */
function ownColours(source: string, isComponent: boolean): string[] {
  const css = isComponent
    ? (source.match(/<style[^>]*[^/]>.*?<\/style>|<style>.*?<\/style>/gs) ?? []).join('')
    : source
  const declarations = css.replace(/\/\*.*?\*\//gs, '').match(/[\w-]+: [^;{}]+;/g) ?? []
  const attributes = source.match(/(?<![\w-])(?:style|fill|stroke|stop-color)="[^"]*"/g) ?? []
  // A mask's colour is never seen.
  return [...declarations, ...attributes].filter(
    (text) => !text.startsWith('mask') && (NUMBERS.test(text) || NAMES.test(text)),
  )
}

test.each([
  ['<style scoped>a { color: #fff; }</style>', 1],
  ['<style>a { box-shadow: 0 0 1px\n rgb(0 0 0 / 8%); border: 1px solid red; }</style>', 2],
  ['<path fill="#1a1e24" /><p :style="{ color: \'white\' }" />', 2],
  ['<template #add><style>.red:hover { color: var(--fixed-white); white-space: pre; }</style>', 0],
  ['<style>a { color: oklch(var(--avatar-text) 20); mask: linear-gradient(black, transparent); }</style>', 0],
])('%j has %i', (source, count) => {
  expect(ownColours(source, true)).toHaveLength(count)
})

test('colours stand in the themes only', () => {
  const files = globSync('**/*.{vue,css}', { cwd: ui, exclude: ['kit/theme/*', 'public/**'] })
  expect(files).toContain(join('kit', 'marks', 'Badge.vue'))
  const found = files.flatMap((file) =>
    ownColours(readFileSync(join(ui, file), 'utf8'), file.endsWith('.vue')).map((text) => `${file}: ${text}`),
  )
  expect(found).toEqual([])
})
