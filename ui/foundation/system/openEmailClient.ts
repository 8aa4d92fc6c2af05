// Opens the system's mail program on a new message.

/** Encoded, or an address like "a@b.c?bcc=…" would add headers of its own. */
export const mailtoLink = (address: string): string =>
  `mailto:${encodeURIComponent(address).replaceAll('%40', '@')}`

export function openEmailClient(address: string): void {
  const link = Object.assign(document.createElement('a'), { href: mailtoLink(address), hidden: true })
  document.body.append(link)
  link.click()
  setTimeout(() => link.remove(), 100)
}
