// Cuts code into stretches of one colour each. Guessing a language can take a second, so only the worker runs this.
import hljs from 'highlight.js/lib/common'
import { decodeTags } from '#ui/foundation/texts/escaping.ts'

export interface CodeToken {
  text: string
  /** The name of the colour; empty for that of plain text. */
  kind: string
}

/** The number of characters by which the language is guessed. */
const SAMPLE_LENGTH = 1000

const kinds = new Map<string, string>(
  Object.entries({
    keyword: 'keyword built_in type literal name selector-tag selector-class section meta doctag',
    string: 'string regexp addition attribute link',
    number: 'number symbol bullet deletion attr variable',
    comment: 'comment quote',
  }).flatMap(([kind, scopes]) => scopes.split(' ').map((scope) => [`hljs-${scope}`, kind] as const)),
)

export function codeTokens(code: string, lang: string): CodeToken[] {
  const language = hljs.getLanguage(lang) ? lang : hljs.highlightAuto(code.slice(0, SAMPLE_LENGTH)).language
  if (!language) return [{ text: code, kind: '' }]
  const html = hljs.highlight(code, { language, ignoreIllegals: true }).value
  const tokens: CodeToken[] = []
  const open: string[] = []
  // The highlighter writes nothing but spans and escaped text.
  for (const [, scope, escaped] of html.matchAll(/<span class="([^" ]*)[^>]*>|<\/span>|([^<]+)/g)) {
    const [kind = '', last] = [open.at(-1), tokens.at(-1)]
    const text = decodeTags(escaped?.replaceAll('&#x27;', "'") ?? '')
    if (scope !== undefined) open.push(kinds.get(scope) ?? kind)
    else if (!text) open.pop()
    else if (last?.kind === kind) last.text += text
    else tokens.push({ text, kind })
  }
  return tokens
}
