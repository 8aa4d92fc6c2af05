// A mail as it is passed on: below a line that tells whose it was, with its looks.
import { toMilliseconds } from '#ui/contactCentre/engine/tickets/messageTimes.ts'
import type { TicketMessage } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import type { WholeMail } from '#ui/contactCentre/records/ticketDraft.ts'
import { d, t, tLabel } from '#ui/foundation/internationalisation.ts'
import { cleanMail, wakePictures } from '#ui/foundation/texts/cleanMail.ts'
import { escapeText, textToHtml } from '#ui/foundation/texts/escaping.ts'
import { bareAddress } from '#ui/foundation/texts/validation.ts'

const linkTo = (address: string): string => {
  const text = escapeText(bareAddress(address))
  return `&lt;<a href="mailto:${text}" target="_blank">${text}</a>&gt;`
}

function headOf({ mail, from, time }: TicketMessage): string {
  const date = toMilliseconds(time)
  const { to = [], cc = [], bcc = [], subject = '' } = mail ?? {}
  const people = (addresses: readonly string[]) => addresses.map(linkTo).join(', ')
  const lines = [
    `---------- ${t('email.forwarded-message')} ---------`,
    `${tLabel('email.from')} ${escapeText(mail?.from || from)}`,
    `${tLabel('time.date')} ${t('time.weekday-and-date', { weekday: d(date, 'weekday'), date: d(date, 'medium') })}`,
    `${tLabel('email.subject')} ${escapeText(subject || t('common.no-subject'))}`,
    `${tLabel('email.to')} ${people(to)}`,
    ...(cc.length > 0 ? [`${tLabel('email.cc')} ${people(cc)}`] : []),
    ...(bcc.length > 0 ? [`${tLabel('email.bcc')} ${people(bcc)}`] : []),
  ]
  return `<div class="qv-attr">${lines.map((line) => `${line}<br>`).join('')}</div>`
}

interface Parts {
  /** As a part of a page. */
  html: string
  /** Its style sheets would reach the page around the editor, so they wait aside until the mail goes. */
  styles: string
}

/** The editor is a part of the page, which would stand still for seconds over the thousands of cells of a long report. */
const MOST_ELEMENTS = 3000
const MOST_CHARACTERS = 200_000

const isLong = ({ body }: Document): boolean =>
  body.querySelectorAll('*').length > MOST_ELEMENTS || body.textContent.length > MOST_CHARACTERS

const parse = (rawHtml: string) => new DOMParser().parseFromString(cleanMail(rawHtml), 'text/html')

function partsOf(mail: Document): Parts {
  const sheets = [...mail.querySelectorAll('style')]
  for (const sheet of sheets) sheet.remove()
  // The ground and the font of many newsletters are the body's.
  const paper = mail.createElement('div')
  for (const { name, value } of mail.body.attributes) paper.setAttribute(name, value)
  paper.style.backgroundColor ||= mail.body.getAttribute('bgcolor') ?? ''
  paper.append(...mail.body.childNodes)
  const styles = wakePictures(sheets.map(({ outerHTML }) => outerHTML).join(''))
  return { html: paper.outerHTML, styles }
}

/** With the mail itself where it is too long for the editor: it is shown below, and goes as it came. */
export function forwardedMail(message: TicketMessage): Parts & { whole?: WholeMail } {
  const head = `${headOf(message)}<br><br>`
  const { rawHtml } = message.mail ?? {}
  if (!rawHtml) return { html: `${head}<div>${textToHtml(message.message)}</div>`, styles: '' }
  const mail = parse(rawHtml)
  if (isLong(mail)) return { html: head, styles: '', whole: { rawHtml, text: message.message } }
  const { html, styles } = partsOf(mail)
  return { html: head + html, styles }
}

/** What goes out of a mail that the editor doesn't hold. */
export function wholeParts({ rawHtml }: WholeMail): Parts {
  const { html, styles } = partsOf(parse(rawHtml))
  return { html: wakePictures(html), styles }
}

/** What goes out. */
export const withStyles = (html: string, styles: string): string =>
  styles ? `<html><head>${styles}</head><body>${html}</body></html>` : html
