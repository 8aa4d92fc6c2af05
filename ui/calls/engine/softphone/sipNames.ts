// Takes endless names out of SIP messages before the library reads them: that would take seconds, in which the page stands
// still. The names aren't needed, since the PBX's record of a call says who calls.

const LONG_NAME = /^([\w-]+:)\s*(?:"(?:[^"\\]|\\.){200,}"|[^"<\r\n]{200,})\s*(?=<)/gm

export const withoutLongNames = (message: string): string => message.replaceAll(LONG_NAME, '$1 ')
