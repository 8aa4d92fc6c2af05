// JSON in which 64-bit integers keep all their digits: bare digits on the wire, bigints here.
import { isInteger, parse, stringify } from 'lossless-json'

/** Reads JSON. A whole number that is too large for a number becomes a bigint; every other one is a number. */
export const parseExactly = (text: string): unknown =>
  parse(text, null, (digits) =>
    isInteger(digits) && !Number.isSafeInteger(Number(digits)) ? BigInt(digits) : Number(digits),
  )

export const stringifyExactly = (value: object): string => stringify(value) ?? ''
