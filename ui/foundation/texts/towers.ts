// The door for texts from outside. What piles up on one letter by the thousand lies over the page, which stands still for
// minutes while it lays that out. Whatever reads a server's answer or a stored row sends the text through here first.

/** Accents, and what else joins the letter before it: skin tones, and signs that nobody sees. */
const ADDITION = String.raw`[\p{M}\p{Emoji_Modifier}\p{Default_Ignorable_Code_Point}]`
/** The soft hyphen. */
const FIRST_ADDITION = 0xad

/** No script piles up more than eight. Taking away millions at once would be too much for a pattern. */
const TOO_HIGH = new RegExp(`(?<=${ADDITION}{8})${ADDITION}{1,1000}`, 'gu')
const IN_TOWER = new RegExp(`${ADDITION}{8}`, 'u')
const IN_TOWER_HERE = new RegExp(IN_TOWER, 'uy')

/** Every tower is tall enough to be met at such steps. So a look takes next to no time, whatever the language. */
function mayHoldTower(text: string): boolean {
  for (let at = 0; at < text.length; at += 24) {
    if (text.charCodeAt(at) < FIRST_ADDITION) continue
    IN_TOWER_HERE.lastIndex = at
    if (IN_TOWER_HERE.test(text)) return true
  }
  return false
}

export const withoutTowers = (text: string): string =>
  mayHoldTower(text) ? text.replaceAll(TOO_HIGH, '') : text

const MARK = String.raw`\u`
/** Other escapes are passed over as a whole: "\\u" is a backslash and a letter. */
const ESCAPE = /\\(?:u([\da-f]{4})|[^])/gi

/** As characters, but for those that JSON needs as escapes. */
const readEscapes = (json: string): string =>
  json.replaceAll(ESCAPE, (escape, code?: string) => {
    const value = parseInt(code ?? '', 16)
    return value >= FIRST_ADDITION ? String.fromCharCode(value) : escape
  })

/** Some servers write all that isn't English as escapes. Reading them all would take longer than reading the frame. */
function mayHoldWrittenTower(json: string): boolean {
  for (let at = json.indexOf(MARK); at >= 0; at = json.indexOf(MARK, at + 600))
    if (IN_TOWER.test(readEscapes(json.slice(at, at + 120)))) return true
  return false
}

/** The same for a JSON text, which may have its accents as "\u0301". It stays one, and says the same. */
export const withoutTowersInJson = (json: string): string =>
  withoutTowers(mayHoldWrittenTower(json) ? readEscapes(json) : json)
