// Leaves out the characters that XML doesn't allow. A server ends the link of whoever sends them, and the text would be
// sent again on each new link.

export const textForXml = (text: string): string =>
  text.replace(/[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu, '')
