// A phone number as it is stored, and as people read it.
import { shallowRef } from 'vue'
import type { parsePhoneNumber } from 'libphonenumber-js/min'

/** The library is large, so it comes when the first number is shown; what shows numbers is then drawn again. */
const parse = shallowRef<typeof parsePhoneNumber>()
let loading: Promise<void> | undefined

/** Loads what `formatedNumber` needs; nobody has to wait for it. */
export function loadPhoneNumberFormats(): Promise<void> {
  loading ??= import('libphonenumber-js/min').then(
    (library) => {
      parse.value = library.parsePhoneNumber
    },
    () => {
      loading = undefined
    },
  )
  return loading
}

export class PhoneNumber {
  readonly number: string

  constructor(number: string) {
    this.number = number
  }

  /** The international form, where the number has one. */
  get formatedNumber(): string {
    const number = this.number.replace(/^00/, '+')
    if (!parse.value) void loadPhoneNumberFormats()
    try {
      return parse.value?.(number).formatInternational() ?? number
    } catch {
      return number
    }
  }
}
