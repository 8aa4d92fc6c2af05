// Records as the bridge takes them: plain data, with nothing reactive and no getters.
import type { Contact as PlainContact } from '#host/types/people.ts'
import type { Contact } from '#ui/state/directory/contact.ts'

export const plainCopy = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value)) as Value

export function plainContact(contact: Contact): PlainContact {
  const { avatar, dnd, hint, mobile_phones } = contact
  return Object.assign(plainCopy<PlainContact>(contact), plainCopy({ avatar, dnd, hint, mobile_phones }))
}
