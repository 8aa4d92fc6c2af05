// The conditions that a search is made of. A mention stands in a text as "[", the user's id, ":", the name and "]".
import type { SqlValue } from '#host/types/data.ts'

export interface Condition {
  sql: string
  params: SqlValue[]
}

const operators = ['AND', 'OR', 'NOT', 'NEAR']

/** Whether the full-text index can find a term as a word. Any other term is looked for in the text itself. */
export function isSafeForFTS5(term: string): boolean {
  return /^[A-Za-z0-9_\u00C0-\u024F\u1E00-\u1EFF]+$/.test(term) && !operators.includes(term.toUpperCase())
}

const escapeFts5Phrase = (phrase: string): string => `"${phrase.replaceAll('"', '""')}"`

/** What the user typed stands for itself in a LIKE pattern. */
export const escapeLikeTerm = (term: string): string => term.replace(/[\\%_]/g, '\\$&')

export const like = (pattern: string): Condition => ({
  sql: String.raw`m.body LIKE ? ESCAPE '\'`,
  params: [pattern],
})

export const contains = (term: string): Condition => like(`%${escapeLikeTerm(term)}%`)

/** Joins half with half: SQLite refuses a chain of more than a thousand terms, and a pasted text has as many words. */
function join(conditions: Condition[], operator: string, ofNone: string): Condition {
  if (conditions.length <= 1) return conditions[0] ?? { sql: ofNone, params: [] }
  const half = conditions.length >> 1
  const left = join(conditions.slice(0, half), operator, ofNone)
  const right = join(conditions.slice(half), operator, ofNone)
  return { sql: `((${left.sql}) ${operator} (${right.sql}))`, params: [...left.params, ...right.params] }
}

export const allOf = (conditions: Condition[]): Condition => join(conditions, 'AND', '1')
export const anyOf = (conditions: Condition[]): Condition => join(conditions, 'OR', '0')
/** How many of them hold. */
export const countOf = (conditions: Condition[]): Condition => join(conditions, '+', '0')

/** Splits phrases into what the full-text index answers and what must be checked in the text: the mentions. */
export function buildMentionConditions(phrases: string[]): { fullText: string[]; conditions: Condition[] } {
  const fullText: string[] = []
  const conditions: Condition[] = []
  for (const phrase of phrases) {
    if (!phrase.includes('@')) {
      fullText.push(escapeFts5Phrase(phrase))
      continue
    }
    const words = phrase.trim().split(/\s+/)
    const names = words.filter((word) => word.startsWith('@')).map((word) => word.slice(1))
    conditions.push(names.length === 1 ? buildSingleMentionCondition(words) : inOrder(words))
    // The name begins a word of the text, so the index can say where to look at all.
    fullText.push(...names.filter(isSafeForFTS5).map((name) => `${name}*`))
  }
  return { fullText, conditions }
}

/**
 * A phrase with one mention: the text before it, the mention, the text after it. The name is the mention word and any
 * number of the words that follow; where the phrase ends with the name, the stored one may go on.
 */
function buildSingleMentionCondition(words: string[]): Condition {
  const at = words.findIndex((word) => word.startsWith('@'))
  const before = words.slice(0, at).map((word) => `${escapeLikeTerm(word)} `)
  const [name = '', ...after] = words.slice(at).map(escapeLikeTerm)
  const start = `%${before.join('')}[%:${name.slice(1)}`
  const patterns = [0, ...after.keys().map((index) => index + 1)].flatMap((count) => {
    const named = [start, ...after.slice(0, count)].join(' ')
    const rest = after.slice(count).join(' ')
    return rest ? [`${named}] ${rest}%`] : [`${named}]%`, `${named} %]%`]
  })
  return anyOf(patterns.map(like))
}

/** The words one after another, with any text between them. */
function inOrder(words: string[]): Condition {
  const parts = words.map((word) =>
    word.startsWith('@') ? `[%:${escapeLikeTerm(word.slice(1))}]` : escapeLikeTerm(word),
  )
  return like(`%${parts.join('%')}%`)
}
