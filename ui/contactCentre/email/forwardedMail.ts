// A mail as it is passed on: below a line that tells whose it was, with its looks.
import { cleanParts } from '#ui/contactCentre/email/mailCleaner.ts'
import { toMilliseconds } from '#ui/contactCentre/engine/tickets/messageTimes.ts'
import type { TicketMessage } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import type { AwaitedMail, EmailDraft } from '#ui/contactCentre/records/ticketDraft.ts'
import { d, t, tLabel } from '#ui/foundation/internationalisation.ts'
import { wakePictures } from '#ui/foundation/texts/cleanMail.ts'
import { escapeText, textToHtml } from '#ui/foundation/texts/escaping.ts'
import { bareAddress } from '#ui/foundation/texts/validation.ts'

/** The most addresses that become links, since a page takes long to draw thousands. */
const MOST_LINKS = 100

const linkTo = (address: string): string => {
  const text = escapeText(bareAddress(address))
  return `&lt;<a href="mailto:${text}" target="_blank">${text}</a>&gt;`
}

function headOf({ mail, from, time }: TicketMessage): string {
  const date = toMilliseconds(time)
  const { to = [], cc = [], bcc = [], subject = '' } = mail ?? {}
  const people = (addresses: readonly string[]) =>
    addresses.length > MOST_LINKS ? escapeText(addresses.join(', ')) : addresses.map(linkTo).join(', ')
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

/** What stands above a forwarded mail. */
export const forwardedHead = (message: TicketMessage): string => `${headOf(message)}<br><br>`

export const forwardedMail = ({ mail, message }: TicketMessage): AwaitedMail => ({
  rawHtml: mail?.rawHtml || textToHtml(message),
  text: message,
})

/**
 * Cleans a forwarded mail for the form. One that is too long for the editor comes as `whole`: it is shown below, and
 * goes as it came.
 */
export async function forwardedParts({
  rawHtml,
  text,
}: AwaitedMail): Promise<Pick<EmailDraft, 'html' | 'styles' | 'whole'>> {
  const { isLong, html, styles } = await cleanParts(rawHtml)
  return isLong
    ? { html: '', styles: '', whole: { html: wakePictures(html), styles, text } }
    : { html, styles }
}

/** The HTML that goes out, with the style sheets of a forwarded mail. */
export const withStyles = (html: string, styles: string): string =>
  styles ? `<html><head>${styles}</head><body>${html}</body></html>` : html
