// What a form holds of a record: each field with the value that is being edited, apart from what the panel shows.
import { markRaw } from 'vue'
import type { LinkPlace } from '#ui/crm/records/linkPlace.ts'
import type { DataModel, LabeledValue, ObjectData, ObjectField, SearchResult } from '#ui/crm/crm.wire.ts'
import {
  isLabeledList,
  knownValue,
  labeledValuesOf,
  referenceTo,
  relatedOf,
} from '#ui/crm/records/fieldValues.ts'

export interface WorkingEntry extends LabeledValue {
  inputValid: boolean
}

export interface WorkingField extends ObjectField {
  value: unknown
  inputValid: boolean
  /** What was typed for a date and its time and can't be read. */
  unread?: { day: string; time: string }
  /** For a record that is edited: the field's value as it came, and as JSON the one that the form began with. */
  loaded?: { value: unknown; shown: string }
}

/** A record that the user is filling in. It outlasts its form and a lost link. */
export interface RecordDraft {
  type: string
  /** The conversation beside which it is filled in. */
  place: LinkPlace
  /** The conversation was a call, which has ended. */
  isLeft?: boolean
  /** The record that is changed, as it came; none for a new one. */
  edited?: { record: SearchResult; values: ObjectData }
  fields?: WorkingField[]
  /** The description of the type that the fields were made from, as JSON. */
  madeFrom?: string
  isBusy?: boolean
}

function startingValue(field: ObjectField): unknown {
  if (isLabeledList(field)) return [{ label: field.list?.items[0]?.id ?? '', value: '', inputValid: true }]
  const byType: Record<string, unknown> = {
    string: '',
    integer: 0,
    float: 0,
    timestamp: 0,
    bool: false,
    to_one: referenceTo(field),
    to_many: [],
  }
  return byType[field.type]
}

function editedValue(field: ObjectField, value: unknown): unknown {
  if (isLabeledList(field)) return labeledValuesOf(value).map((entry) => ({ ...entry, inputValid: true }))
  if (field.type === 'to_one') return referenceTo(field, relatedOf(field, value))
  return structuredClone(value) ?? startingValue(field)
}

/** Only the picklist stays out of the reactive form: it may have thousands of items, and none of them ever changes. */
const workingField = (field: ObjectField, value: unknown): WorkingField => ({
  ...field,
  list: field.list && markRaw({ ...field.list }),
  value,
  inputValid: true,
})

export const setDefaultFieldValues = ({ fields }: DataModel): WorkingField[] =>
  fields.map((field) => workingField(field, startingValue(field)))

/** Makes the fields of a form that edits a record: only those that may be edited. */
export const injectFieldValues = ({ fields }: Pick<DataModel, 'fields'>, data: ObjectData): WorkingField[] =>
  fields
    .filter(({ visibility }) => visibility.edit)
    .map((field) => {
      const came = knownValue(field, data[field.id])
      const value = editedValue(field, came)
      return { ...workingField(field, value), loaded: { value: came, shown: JSON.stringify(value) } }
    })

export const isUntouched = ({ value, loaded }: WorkingField): boolean =>
  loaded !== undefined && loaded.shown === JSON.stringify(value)

/** A colleague may have changed the record meanwhile: what the user has left alone is taken as it is now. */
export const withCurrentValues = (fields: readonly WorkingField[], now: ObjectData): WorkingField[] =>
  fields.flatMap((field) => (isUntouched(field) ? injectFieldValues({ fields: [field] }, now) : field))

/** Off and 0 count as empty, a list never does. */
export const isEmpty = (field: WorkingField): boolean =>
  !(field.type === 'to_one' ? relatedOf(field, field.value).id : field.value)

export const isValid = (field: WorkingField): boolean =>
  isLabeledList(field)
    ? (field.value as WorkingEntry[]).every(({ inputValid }) => inputValid)
    : field.inputValid
