import { expect, test } from 'vitest'
import { withoutPiledAccents, withoutPiledAccentsInJson } from '#ui/foundation/texts/piledAccents.ts'

const ACUTE = '\u0301'
const escape = (text: string) =>
  text.replaceAll(/[^ -~]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)

const read = (json: string) => JSON.parse(withoutPiledAccentsInJson(json)) as unknown

test.each([
  ['accents', ACUTE.repeat(90_000)],
  ['millions of accents', ACUTE.repeat(5_000_000)],
  ['accents with signs between them that nobody sees', `${ACUTE.repeat(7)}\u200E`.repeat(9000)],
  ['accents with soft hyphens between them', `${ACUTE.repeat(23)}\u00AD`.repeat(3000)],
  ['accents of two code units', '\u{1D165}'.repeat(9000)],
  ['skin tones', '\u{1F3FB}'.repeat(9000)],
])('of endless %s a letter keeps eight', (_, pile) => {
  const frame = (name: string) => ({ name: `Zoë ${name}`, more: String.raw`\"end` })
  const short = frame(Array.from(pile.slice(0, 16)).slice(0, 8).join(''))
  const json = JSON.stringify(frame(pile))
  expect(withoutPiledAccents(frame(pile).name)).toBe(short.name)
  expect(read(json)).toEqual(short)
  if (json.length < 1e6) expect(read(escape(json))).toEqual(short)
})

test('the longest piles that a script has stay, and so does every other text', () => {
  const texts = [
    'ཧྐྵྨླྺྼྻྂ',
    'Z̮̞̠͙͔ͅḀ̗̞͈̻̗Ḷ͙͎̯̹̞͓G̻O̭̗̮',
    '👩🏽‍❤️‍💋‍👨🏿 🏴󠁧󠁢󠁥󠁮󠁧󠁿',
    'नए एनीमोमीटर गुरुवार को आते हैं ',
    'مَرْحَبًا بِكُمْ ',
    String.raw`"\u0301\u0301" \\u0301 \n`,
  ].map((text) => text.repeat(50))
  const json = JSON.stringify(texts)
  expect([read(json), read(escape(json))]).toEqual([texts, texts])
  // Beside a pile, the whole frame is read anew.
  const beside = escape(JSON.stringify([ACUTE.repeat(9000), ...texts]))
  expect(read(beside)).toEqual([ACUTE.repeat(8), ...texts])
})
