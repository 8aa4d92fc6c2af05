// Takes endless names out of SIP messages before the library reads them: it would take seconds, and the page with it. Who
// calls is known from the PBX.

const LONG_NAME = /^([\w-]+:)\s*(?:"(?:[^"\\]|\\.){200,}"|[^"<\r\n]{200,})\s*(?=<)/gm

export const withoutLongNames = (message: string): string => message.replaceAll(LONG_NAME, '$1 ')
