// Takes piled-up accents out of texts from outside. Thousands of them on one letter would lie over the page, which would
// stand still for minutes to lay them out. So whatever reads a server's answer or a stored row sends the text through here.

/** Accents, and what else joins the letter before it: skin tones, and signs that nobody sees. */
const ADDITION = String.raw`[\p{M}\p{Emoji_Modifier}\p{Default_Ignorable_Code_Point}]`
/** The soft hyphen has the lowest code of all additions. */
const FIRST_ADDITION = 0xad

/** No script piles up more than eight additions. A match ends after 1000, since a pattern can't take millions at once. */
const TOO_HIGH = new RegExp(`(?<=${ADDITION}{8})${ADDITION}{1,1000}`, 'gu')
const PILE = new RegExp(`${ADDITION}{8}`, 'u')
const PILE_HERE = new RegExp(PILE, 'uy')

/** Looks at every 24th place only, which takes next to no time: a pile that does harm is longer than that. */
function mayHoldPile(text: string): boolean {
  for (let at = 0; at < text.length; at += 24) {
    if (text.charCodeAt(at) < FIRST_ADDITION) continue
    PILE_HERE.lastIndex = at
    if (PILE_HERE.test(text)) return true
  }
  return false
}

export const withoutPiledAccents = (text: string): string =>
  mayHoldPile(text) ? text.replaceAll(TOO_HIGH, '') : text

const MARK = String.raw`\u`
/** Matches each escape as a whole: "\\u0301" begins with an escaped backslash, and "u0301" is plain text behind it. */
const ESCAPE = /\\(?:u([\da-f]{4})|[^])/gi

/** Turns escapes into their characters, but for those that JSON needs as escapes. */
const readEscapes = (json: string): string =>
  json.replaceAll(ESCAPE, (escape, code?: string) => {
    const value = parseInt(code ?? '', 16)
    return value >= FIRST_ADDITION ? String.fromCharCode(value) : escape
  })

/**
 * Some servers write all that isn't English as escapes. Only samples of them are read, since reading them all would take
 * longer than reading the frame.
 */
function mayHoldEscapedPile(json: string): boolean {
  for (let at = json.indexOf(MARK); at >= 0; at = json.indexOf(MARK, at + 600))
    if (PILE.test(readEscapes(json.slice(at, at + 120)))) return true
  return false
}

/** The same for a JSON text, whose accents may be escapes such as "\u0301". What comes back is valid JSON, too. */
export const withoutPiledAccentsInJson = (json: string): string =>
  withoutPiledAccents(mayHoldEscapedPile(json) ? readEscapes(json) : json)
