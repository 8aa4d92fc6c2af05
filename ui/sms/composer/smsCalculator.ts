// How many SMS a text takes, and how much room is left in the last.

/** The GSM default alphabet, and its extension, whose characters count twice. */
const BASIC = /^[@£$¥èéùìòÇ\nØø\rÅåΔ_ΦΓΛΩΠΨΣΘΞÆæßÉ !"#¤%&'()*+,\-./\d:;<=>?¡A-ZÄÖÑÜ§¿a-zäöñüà]*$/
const EXTENSION = /[\^{}\\[~\]|€]/g

/** How many characters a single message holds, how many the second part adds, and how many each further part. */
type Limits = readonly [single: number, second: number, further: number]
const GSM_7BIT: Limits = [160, 146, 153]
const UTF16: Limits = [70, 64, 67]

export interface SmsCount {
  numberOfSMS: number
  remaining: number
}

function getPartData(length: number, [single, second, further]: Limits): SmsCount {
  if (length <= single) return { numberOfSMS: 1, remaining: single - length }
  if (length <= single + second) return { numberOfSMS: 2, remaining: single + second - length }
  const numberOfSMS = Math.ceil(length / further)
  return { numberOfSMS, remaining: numberOfSMS * further - length }
}

export function getCount(text: string): SmsCount {
  const withoutExtension = text.replaceAll(EXTENSION, '')
  return BASIC.test(withoutExtension)
    ? getPartData(2 * text.length - withoutExtension.length, GSM_7BIT)
    : getPartData(text.length, UTF16)
}

/** The text that is counted and sent: it ends with the company's footer, which takes room in every message. */
export const fullTextOf = (content: string, footer: string): string =>
  [content.trim(), footer.trim().replaceAll('\r\n', '\n')].filter(Boolean).join('\n')
