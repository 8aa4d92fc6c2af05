// Whether a text is an address, as forms ask before they take it.

/** As browsers judge the e-mail fields of a form, and with a domain that has a dot. */
const email =
  /^[\w.!#$%&'*+/=?^`{|}~-]+@[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?(?:\.[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?)+$/i

export function validateEmail(text: string): boolean {
  return email.test(text)
}

/** Of "Ann Lee <ann@example.org>" what is between the brackets. */
export const bareAddress = (text: string): string => /<([^<>]*)>\s*$/.exec(text)?.[1]?.trim() ?? text.trim()

/** A web address: one that a browser opens. */
export function validateURL(text: string): boolean {
  return /^https?:\/\/[^\s/]/i.test(text) && URL.canParse(text)
}
