// Imports of contacts from CSV files. They take their time, as on a busy PBX.
import {
  RemoteCsvJobStatusEnum as Status,
  type CsvJobRecord,
  type CsvJobsResponse,
  type CsvTemplateResponse,
} from '#ui/contacts/contacts.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { Refusal } from '#sandbox/server/refusal.ts'
import { contactFields, plainNumber, type Book, type Entry, type Place } from './book.ts'

/**
 * Turns a CSV file into contacts in the background and keeps a record of each job. Starting checks
 * the right and reads the whole file at once, then a timer takes the rows in steps and counts them
 * in the job. The job's status steers the timer: cancelling only sets it, and the next step stops.
 * Rows are written through the book, so its rules hold for them too.
 */
const ROWS_A_STEP = 50
const STEP_MS = 100
const PAGE = 10
/**
 * In milliseconds, as finished_at is.
 */
const DAY = 24 * 60 * 60 * 1000

export const template: CsvTemplateResponse = {
  headers: ['first_name', 'last_name', 'type', 'company', 'phone', 'email', 'notes'],
  notes:
    '<p>The first line names the columns.</p><ul><li>A contact needs a <b>first_name</b> or a <b>last_name</b>.</li>' +
    '<li><b>type</b> is customer or lead.</li><li>A known <b>phone</b> updates its contact.</li></ul>',
}

/**
 * A value is undefined where a row has fewer cells than the header.
 */
type Row = Record<string, string | undefined>

/** Reads a CSV file. Fields in quotes may hold commas, line breaks and doubled quotes. */
function parseCsv(text: string): Row[] {
  // Each match is one field with what ends it, and anything but a comma opens a new line. The
  // field "say ""hi""" is read as say "hi". Quoted fields keep their outer spaces, bare ones are
  // trimmed.
  const lines: string[][] = [[]]
  for (const [, quoted, bare = '', end] of text.matchAll(
    /(?:"((?:[^"]+|"")*)"|([^,\r\n]*))(,|\r\n?|\n|$)/g,
  )) {
    lines.at(-1)?.push(quoted?.replaceAll('""', '"') ?? bare.trim())
    if (end !== ',') lines.push([])
  }
  // Lines without content go, among them the empty one that the end of the text leaves behind, so
  // they don't count as rows.
  const [headers = [], ...rows] = lines.filter((line) => line.some(Boolean))
  if (!headers.includes('first_name')) throw new Refusal(400, 'The first line must name the columns.')
  return rows.map((row) => Object.fromEntries(headers.map((name, at) => [name, row[at]])))
}

function earlierJobs({ company }: Pbx): CsvJobRecord[] {
  const ends = [Status.COMPLETED, Status.FAILED, Status.COMPLETED, Status.CANCELLED]
  return Array.from({ length: 12 }, (_, at) => {
    const status = ends[at % ends.length] ?? Status.COMPLETED
    const total = 40 + 17 * at
    const completed = status === Status.COMPLETED ? total : 20
    // The counts add up to the completed rows: the third job has 74, of which 70 added, 2 updated
    // and 2 failed.
    return {
      id: at + 1,
      status,
      total,
      completed,
      added: completed - at - (at % 3),
      updated: at,
      failed: at % 3,
      finished_at: Date.now() - 7 * (12 - at) * DAY,
      file_name: `leads-week-${at + 1}.csv`,
      creator_id: company.people[0]?.userId ?? '',
      scope: 'global',
    }
  })
}

function end(job: CsvJobRecord, status: Status): void {
  // The first ending stands: cancelling a completed job leaves its status and time alone.
  if (job.status === Status.IN_PROGRESS) Object.assign(job, { status, finished_at: Date.now() })
}

export class Imports {
  readonly #book: Book
  readonly #jobs: CsvJobRecord[]

  constructor(pbx: Pbx, book: Book) {
    this.#book = book
    this.#jobs = pbx.keep('contact imports', () => earlierJobs(pbx))
    // Jobs of an earlier run have failed, since their files went with it.
    for (const job of this.#jobs) end(job, Status.FAILED)
  }

  of({ userId }: Person): CsvJobRecord[] {
    return this.#jobs.filter(({ creator_id }) => creator_id === userId)
  }

  /**
   * A page of the person's jobs: the running ones, then those that ended last. With a time, only those that ended
   * before it.
   */
  page(person: Person, before: number): CsvJobsResponse {
    // A running job has 0 here and counts as ending last of all. That puts it on top, and keeps it
    // off the pages asked for with a time.
    const endOf = ({ finished_at }: CsvJobRecord) => finished_at || Number.MAX_SAFE_INTEGER
    const jobs = this.of(person).filter((job) => !before || endOf(job) < before)
    return { jobs: jobs.sort((a, b) => endOf(b) - endOf(a)).slice(0, PAGE), has_more: jobs.length > PAGE }
  }

  cancel(person: Person, id: number): CsvJobRecord {
    const job = this.of(person).find((other) => other.id === id)
    if (!job) throw new Refusal(404, 'There is no such import.')
    // Contacts already imported stay in the book.
    end(job, Status.CANCELLED)
    return job
  }

  start(person: Person, place: Place, file_name: string, text: string): CsvJobRecord {
    if (!this.#book.may(person, 'csv', place)) throw new Refusal(403, 'You may not import contacts there.')
    // A file that can't be read is refused before the job exists, so it leaves no record.
    const rows = parseCsv(text)
    const job: CsvJobRecord = {
      id: this.#jobs.length + 1,
      status: Status.IN_PROGRESS,
      total: rows.length,
      completed: 0,
      added: 0,
      updated: 0,
      failed: 0,
      finished_at: 0,
      file_name,
      creator_id: person.userId,
      scope: place.scope,
    }
    this.#jobs.push(job)

    const there = this.#book
      .seenBy(person)
      .filter(({ scope, isReadOnly }) => scope === place.scope && !isReadOnly)
    // Of two contacts with the same number the later one wins: 0046701740620 belongs to the demo
    // contacts 4 and 5, and a row with it updates 5.
    const known = new Map(
      there.flatMap((entry) => entry.phones.map(({ number }) => [plainNumber(number), entry])),
    )
    // 120 rows take three steps of 50, 50 and 20. The timer is unreferenced, so it doesn't keep
    // the process running.
    const timer = setInterval(() => {
      if (job.status !== Status.IN_PROGRESS) {
        clearInterval(timer)
        return
      }
      for (const row of rows.slice(job.completed, job.completed + ROWS_A_STEP)) {
        // The result names the counter to raise, so added, updated and failed together equal
        // completed.
        job[this.#take(person, place, row, known)]++
        job.completed++
      }
      if (job.completed === job.total) end(job, Status.COMPLETED)
    }, STEP_MS).unref()
    return job
  }

  #take(person: Person, place: Place, row: Row, known: Map<string, Entry>): 'added' | 'updated' | 'failed' {
    const { phone = '', email, type } = row
    try {
      // The place comes after the row, so a column called scope can't move the contact to where
      // the right wasn't checked.
      const fields = contactFields.parse({
        ...row,
        ...place,
        type: type || 'customer',
        phones: phone ? [{ number: phone, label: 'work' }] : [],
        emails: email ? [{ email, label: 'business' }] : [],
      })
      const entry = known.get(plainNumber(phone))
      // A row has one phone at most, so the contact keeps its own list. The other fields take the
      // row's values, empty ones included.
      if (entry) this.#book.change(person, entry, { ...fields, phones: entry.phones })
      else {
        const added = this.#book.add(person, fields)
        // A later row with the same phone then updates this contact instead of adding it twice.
        if (phone) known.set(plainNumber(phone), added)
      }
      return entry ? 'updated' : 'added'
    } catch {
      // Any refusal or invalid value costs only this row; the import goes on.
      return 'failed'
    }
  }
}
