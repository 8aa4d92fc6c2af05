// Reads what servers send, in every form that they may give it. A form names what a record must hold; whatever comes in
// another way is changed into the one that the program knows, where it stands.
import { isRecord, parseJson } from '#ui/foundation/checks.ts'

type Fields = Record<string, unknown>

export interface Form {
  /** What some servers call a field, by the program's own name for it. */
  otherNames?: Readonly<Record<string, string>>
  /** Fields that must be texts. What has only digits may come as a number. */
  texts?: readonly string[]
  /** The same, where the field may also be missing. */
  maybeTexts?: readonly string[]
  /** Fields that are numbers, or missing. They may come as texts. */
  numbers?: readonly string[]
  /** Fields that are true, false or missing. They may come as 1 and 0, as numbers or texts. */
  flags?: readonly string[]
  /** Lists of texts. What is said of `lists` holds for them, too. */
  textLists?: readonly string[]
  /**
   * Lists of records, each with its own form. An empty list may come as null or not at all, a list of one as its one record,
   * and an entry as a JSON text. An entry that lacks something is left out.
   */
  lists?: Readonly<Record<string, Part>>
  /** Records that must be there. An empty one may come as an empty list or null. */
  records?: Readonly<Record<string, Part>>
}

/** A list names the texts that must be there, and stands for a form with nothing else. */
type Part = Form | readonly string[]

const isList = (part: Part): part is readonly string[] => Array.isArray(part)
const formOf = (part: Part): Form => (isList(part) ? { texts: part } : part)

const asText = (value: unknown): unknown =>
  typeof value === 'number' || typeof value === 'bigint' ? String(value) : value

const asNumber = (value: unknown): unknown =>
  typeof value === 'string' && /^-?\d+(\.\d+)?$/.test(value) ? Number(value) : value

const FLAGS: readonly unknown[] = [false, true, 0, 1, '0', '1', 'false', 'true']

const asFlag = (value: unknown): unknown => {
  const at = FLAGS.indexOf(value)
  return at < 0 ? value : at % 2 === 1
}

const isNothing = (value: unknown): boolean => value === undefined || value === null || value === ''

/** Gives undefined for what is neither a list nor its one record. */
function asList(value: unknown): unknown[] | undefined {
  if (Array.isArray(value)) return value as unknown[]
  if (isNothing(value)) return []
  return isRecord(value) && Object.keys(value).length > 0 ? [value] : undefined
}

const asRecord = (value: unknown): unknown =>
  isNothing(value) || (Array.isArray(value) && value.length === 0) ? {} : value

/** Whoever gives a default for what is missing gives it for null, too. */
function change(record: Fields, names: readonly string[] = [], into: (value: unknown) => unknown): void {
  for (const name of names)
    if (record[name] === null) Reflect.deleteProperty(record, name)
    else if (name in record) record[name] = into(record[name])
}

function readTextList(record: Fields, name: string): boolean {
  const value = record[name]
  if (isRecord(value)) return false
  const entries = isNothing(value) ? [] : [value].flat()
  record[name] = entries.map(asText).filter((entry) => typeof entry === 'string')
  return true
}

function readList(record: Fields, name: string, part: Part): boolean {
  const form = formOf(part)
  const entries = asList(record[name])
  if (entries)
    record[name] = entries
      .map((entry) => (typeof entry === 'string' ? parseJson(entry) : entry))
      .filter((entry) => hasForm(entry, form))
  return entries !== undefined
}

function readRecord(record: Fields, name: string, part: Part): boolean {
  record[name] = asRecord(record[name])
  return hasForm(record[name], formOf(part))
}

/** Makes the code of a refusal a number. 0, null and an empty text refuse nothing, and are taken away. */
export function readErrorCode<Frame extends Fields>(frame: Frame): Frame {
  change(frame, ['error_code'], asNumber)
  if (!frame.error_code) Reflect.deleteProperty(frame, 'error_code')
  return frame
}

/** Brings a value into its form, and says whether it has what it must have. */
export function hasForm(value: unknown, form: Form): value is Fields {
  if (!isRecord(value)) return false
  const { otherNames = {}, texts = [], textLists = [], lists = {}, records = {} } = form
  for (const [name, other] of Object.entries(otherNames)) value[name] ??= value[other]
  change(value, texts, asText)
  change(value, form.maybeTexts, asText)
  change(value, form.numbers, asNumber)
  change(value, form.flags, asFlag)
  return (
    texts.every((name) => typeof value[name] === 'string') &&
    textLists.every((name) => readTextList(value, name)) &&
    Object.entries(lists).every(([name, part]) => readList(value, name, part)) &&
    Object.entries(records).every(([name, part]) => readRecord(value, name, part))
  )
}
