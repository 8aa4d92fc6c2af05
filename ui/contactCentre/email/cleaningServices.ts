// Cleans a mail for whoever needs it: as a page of its own, or as a part of the editor and of another mail.
import { cleanMail, wakePictures } from '#ui/foundation/texts/cleanMail.ts'

export interface MailParts {
  html: string
  /** The mail's style sheets. They would reach the page around the editor, so they wait aside until the mail goes. */
  styles: string
  /**
   * The mail is too long for the editor. That is a part of the page, which would stand still over the thousands of
   * cells of a long report.
   */
  isLong: boolean
}

const MOST_ELEMENTS = 3000
const MOST_CHARACTERS = 200_000
/** More characters are allowed for the HTML than for the text, since pictures may stand in it. */
const LONGEST_HTML = 2_000_000

function partsOf(rawHtml: string): MailParts {
  const mail = new DOMParser().parseFromString(cleanMail(rawHtml), 'text/html')
  const { body } = mail
  const isLong =
    rawHtml.length > LONGEST_HTML ||
    body.querySelectorAll('*').length > MOST_ELEMENTS ||
    body.textContent.length > MOST_CHARACTERS
  const sheets = [...mail.querySelectorAll('style')]
  for (const sheet of sheets) sheet.remove()
  // An element takes the body's attributes, since many newsletters have their ground and font there.
  const paper = mail.createElement('div')
  for (const { name, value } of body.attributes) paper.setAttribute(name, value)
  paper.style.backgroundColor ||= body.getAttribute('bgcolor') ?? ''
  paper.append(...body.childNodes)
  const styles = wakePictures(sheets.map(({ outerHTML }) => outerHTML).join(''))
  return { html: paper.outerHTML, styles, isLong }
}

/** What a mail can be cleaned for. */
export const services = { page: cleanMail, parts: partsOf }
export type Services = typeof services
