// The HTML of the demo's mails. They lie in `mails/`, and conversations keep only their names.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

const read = (name: string) => () => readFileSync(join(import.meta.dirname, 'mails', `${name}.html`), 'utf8')

const QUOTES = 12
const READINGS = 325
const QUOTE_STYLE = 'margin: 0 0 0 1ex; border-left: 1px solid #ccc; padding-left: 1ex'

/** An answer to an answer to an answer, each with a month's readings: 380 KB. */
function quotes(): string {
  const reading = (at: number) =>
    `<tr><td>Station ${1 + (at % 12)}</td><td>${3 + ((at * 7) % 19)} m/s</td><td>The cups turn freely, and the mast stands firm.</td></tr>`
  const readings = Array.from({ length: READINGS }, (_, at) => reading(at)).join('')
  const quote = `<p>Helga Brandt &lt;helga.brandt@nordhavn.example&gt; wrote:</p><blockquote style="${QUOTE_STYLE}"><p>These are last month’s:</p><table>${readings}</table>`
  return `<p>Thank you, that settles it. All we need now is the invoice.</p>${quote.repeat(QUOTES)}${'</blockquote>'.repeat(QUOTES)}`
}

export const demoMails = {
  /** Made with MJML: styles in its head, media queries, two columns. */
  newsletter: read('newsletter'),
  /** Does whatever a stranger's mail may try. */
  hostile: read('hostile'),
  /** Its logo is one of the mail's files. */
  signature: read('signature'),
  arabic: read('arabic'),
  quotes,
}
export type DemoMail = keyof typeof demoMails
