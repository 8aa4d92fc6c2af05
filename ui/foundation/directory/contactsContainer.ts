// The PBX's extension directory: all contacts in the order of the PBX, and where to find one.
import { markRaw } from 'vue'
import type { Contact } from '#ui/foundation/directory/contact.ts'

/** Never changed: the store makes a new one for every list that the PBX sends. Keys are exactly as sent. */
export class ContactsContainer {
  readonly array: readonly Contact[]
  readonly #byExtension = new Map<string, Contact>()
  readonly #byUserId = new Map<string, Contact>()
  readonly #byEmail = new Map<string, Contact>()
  readonly #byDepartment = new Map<string, Contact[]>()
  #byPhoneNumber: Map<string, Contact[]> | undefined

  constructor(contacts: readonly Contact[]) {
    this.array = contacts
    for (const contact of contacts) {
      this.#byExtension.set(contact.extension, contact)
      this.#byUserId.set(contact.user_id, contact)
      if (contact.email) this.#byEmail.set(contact.email, contact)
      for (const department of contact.departments) append(this.#byDepartment, department, contact)
    }
  }

  getByExtension(extension: string): Contact | undefined {
    return this.#byExtension.get(extension)
  }

  getByUserId(userId: string): Contact | undefined {
    return this.#byUserId.get(userId)
  }

  getByEmail(email: string): Contact | undefined {
    return this.#byEmail.get(email)
  }

  getByDepartment(department: string): readonly Contact[] | undefined {
    return this.#byDepartment.get(department)
  }

  /** Holds a contact once for each of its entries with the number. */
  getByPhoneNumber(number: string): readonly Contact[] | undefined {
    return (this.#byPhoneNumber ??= this.#indexPhoneNumbers()).get(number)
  }

  /** Made at the first question: the directory itself is needed sooner. */
  #indexPhoneNumbers(): Map<string, Contact[]> {
    const index = new Map<string, Contact[]>()
    for (const contact of this.array)
      for (const { number } of contact.phoneNumbers) append(index, number.number, contact)
    return index
  }
}

markRaw(ContactsContainer.prototype)

function append(index: Map<string, Contact[]>, key: string, contact: Contact): void {
  const contacts = index.get(key)
  if (contacts) contacts.push(contact)
  else index.set(key, [contact])
}
