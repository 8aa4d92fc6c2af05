// What a new password may consist of, whether it is good enough, and how strong it is.

const LATIN = 'A-Za-z\\u00c0-\\u00ff\\u0100-\\u017f\\u0180-\\u024f\\u1e00-\\u1eff'
const LOWER = 'a-z\\u00e0-\\u00ff\\u0101-\\u017f'
const UPPER = 'A-Z\\u00c0-\\u017f\\u0180-\\u024f\\u1e00-\\u1eff'

/** The special characters, in the order in which users are told them. */
export const SPECIAL_CHARACTERS = '!@#$%^&*_-+=~`|/:;"\'?'
const SPECIAL = SPECIAL_CHARACTERS.replace(/[\\\]^-]/g, '\\$&')

const allowed = new RegExp(`^[${LATIN}0-9${SPECIAL}]*$`)
const lowerCase = new RegExp(`[${LOWER}]`)
const upperCase = new RegExp(`[${UPPER}]`)
const digit = /[0-9]/
const special = new RegExp(`[${SPECIAL}]`)
const noLetterOrDigit = new RegExp(`[^${LATIN}0-9]`)
/** Five or more of the same in a row add no strength. */
const longRun = /(\w)\1{4}/

export const isAllowedInPassword = (text: string): boolean => allowed.test(text)

const rules = {
  length: /.{8}/,
  upperCase,
  lowerCase,
  digit,
  special,
}
export type PasswordRule = keyof typeof rules

export const brokenRules = (password: string): PasswordRule[] =>
  (Object.keys(rules) as PasswordRule[]).filter((rule) => !rules[rule].test(password))

export const meetsRequirements = (password: string): boolean => brokenRules(password).length === 0

/** From 0, very weak, to 4, very strong. */
export function getPasswordScore(password: string): number {
  const { length } = password
  if (length <= 4) return 0
  const has = (kind: RegExp) => kind.test(password)
  const hasLetter = has(lowerCase) || has(upperCase)
  const mixes = [
    hasLetter && has(digit),
    has(upperCase) && has(lowerCase),
    (hasLetter || has(digit)) && has(noLetterOrDigit),
  ]
  const isVaried = !longRun.test(password)
  const lengthPoints = length > 20 && isVaried ? 3 : length > 12 && isVaried ? 2 : length > 8 ? 1 : 0
  return Math.min(4, lengthPoints + mixes.filter(Boolean).length)
}
