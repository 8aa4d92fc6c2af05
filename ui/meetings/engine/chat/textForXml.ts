// Leaves out what XML doesn't know. A server drops whoever sends that, and a message would go again after each return.

export const textForXml = (text: string): string =>
  text.replace(/[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu, '')
