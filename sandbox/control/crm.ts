// How tests look into the CRMs, change them and slow them down.
import type { ObjectData } from '#ui/crm/crm.wire.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Crm } from '#sandbox/services/crm/demoCrms.ts'
import { crmPaceOf, crmsOf } from '#sandbox/services/crm/index.ts'
import { findRecord } from '#sandbox/services/crm/records.ts'

export class CrmControl {
  readonly #pbx: Pbx

  constructor(pbx: Pbx) {
    this.#pbx = pbx
  }

  /** The CRMs themselves, to change in place. */
  get all(): Crm[] {
    return crmsOf(this.#pbx)
  }

  get(crmId: string): Crm {
    const crm = this.all.find(({ id }) => id === crmId)
    if (!crm) throw new Error(`There is no CRM "${crmId}"`)
    return crm
  }

  /** A copy of what a record holds now. */
  record(crmId: string, type: string, id: string): ObjectData {
    return structuredClone(findRecord(this.get(crmId), { id, type }).data)
  }

  answerAfter(delayMs: number): void {
    crmPaceOf(this.#pbx).delayMs = delayMs
  }
}
