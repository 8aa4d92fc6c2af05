// Marks where the words of a search stand in a text.
import { getSidebarFilterTokens, type FilterTokens } from '#ui/chat/engine/text/searchTokens.ts'

const escapeRegexCharacters = (value: string): string => value.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** Matches any of the tokens, as its one group; none without tokens. */
export function tokenPattern({ exact, fuzzy }: FilterTokens): RegExp | undefined {
  const whole = exact.map((token) => {
    const literal = escapeRegexCharacters(token)
    // After "café" or "done!" there is no word boundary to find.
    return /^\w/.test(token) ? `\\b${literal}${/\w$/.test(token) ? '\\b' : ''}` : literal
  })
  const all = [...whole, ...fuzzy.map(escapeRegexCharacters)]
  return all.length > 0 ? new RegExp(`(${all.join('|')})`, 'gi') : undefined
}

/** In one text: as many as can be drawn without being felt. */
const MOST_MARKS = 300

/** A plain text in pieces, for views that build their own nodes. */
export function splitMatches(text: string, pattern: RegExp | undefined): { text: string; marked: boolean }[] {
  const pieces = pattern ? text.split(pattern) : [text]
  const rest = pieces.splice(2 * MOST_MARKS).join('')
  return [...pieces, rest]
    .map((piece, at) => ({ text: piece, marked: at % 2 === 1 }))
    .filter((piece) => piece.text)
}

/** In place. A match lies within one text node. Says whether there was any. */
function highlightTokensInDOM(container: Element, pattern: RegExp, className = ''): boolean {
  const { ownerDocument: owner } = container
  const walker = owner.createTreeWalker(container, NodeFilter.SHOW_TEXT)
  const nodes: Text[] = []
  while (walker.nextNode()) nodes.push(walker.currentNode as Text)

  let found = false
  for (const node of nodes) {
    const pieces = splitMatches(node.data, pattern)
    if (!pieces.some(({ marked }) => marked)) continue
    found = true
    const marks = pieces.map(({ text, marked }) =>
      marked
        ? Object.assign(owner.createElement('mark'), { textContent: text }, className && { className })
        : text,
    )
    node.replaceWith(...marks)
  }
  return found
}

interface Highlighting {
  /** HTML. */
  content: string
  className?: string
}

function highlightContentWithTokens({
  content,
  tokens,
  className,
}: Highlighting & { tokens: FilterTokens }): string {
  const pattern = tokenPattern(tokens)
  if (!pattern) return content
  // A parser's document loads and runs nothing; an element of the page would, even a detached one.
  const { body } = new DOMParser().parseFromString(`<body>${content}`, 'text/html')
  return highlightTokensInDOM(body, pattern, className) ? body.innerHTML : content
}

/** With what the user has typed above the list of conversations. */
export const highlightSearchTerms = (options: Highlighting): string =>
  highlightContentWithTokens({ ...options, tokens: getSidebarFilterTokens() })
