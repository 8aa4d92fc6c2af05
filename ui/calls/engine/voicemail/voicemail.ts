// One message of the voice mailbox, as a listing names it.
import { getVoicemailContactMatch } from '#ui/calls/engine/voicemail/callerMatches.ts'
import { formatClockTime } from '#ui/foundation/time/duration.ts'
import type { VoicemailFolder, VoicemailRecord } from '#ui/session/voicemail.wire.ts'
import { ANONYMOUS, readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { store } from '#ui/state/store.ts'

const LONGEST_PART = 200

/** Cuts the middle out of the endless names that callers may give themselves. The number stands at the end. */
const shortened = (callerid: string) =>
  callerid.length > 2 * LONGEST_PART
    ? callerid.slice(0, LONGEST_PART) + callerid.slice(-LONGEST_PART)
    : callerid

export class Voicemail {
  /** The same in every listing, as long as the message stays in its folder. */
  readonly id: string
  readonly folder: VoicemailFolder
  /** As a rule a name and a number: "Anna <201>". */
  readonly callerid: string
  /** In seconds. */
  readonly duration: number
  /** Holds for one listing only: the PBX numbers the files of a folder anew whenever one goes. */
  readonly file_name: string
  /** In seconds since the epoch. */
  readonly timestamp: number

  static listOf(records: readonly VoicemailRecord[], folder: VoicemailFolder): Voicemail[] {
    const seen = new Map<string, number>()
    return records.map((listed) => {
      const record = { ...listed, callerid: shortened(listed.callerid || ANONYMOUS) }
      const key = [folder, record.callerid, record.timestamp, record.duration].join(' ')
      const twins = seen.get(key) ?? 0
      seen.set(key, twins + 1)
      return new Voicemail(record, folder, `${key} ${twins}`)
    })
  }

  private constructor(record: VoicemailRecord & { callerid: string }, folder: VoicemailFolder, id: string) {
    this.id = id
    this.folder = folder
    this.callerid = record.callerid
    this.duration = record.duration
    this.file_name = record.file_name
    this.timestamp = record.timestamp
  }

  get urgent(): boolean {
    return this.folder === 'urgent'
  }

  /** The folder to which the message can be moved. */
  get otherFolder(): 'new' | 'old' {
    return this.folder === 'old' ? 'new' : 'old'
  }

  /** Tells the message from others in whichever folder it is. */
  get mark(): string {
    return `${this.callerid} ${this.timestamp}`
  }

  get callerExtension(): string {
    // A caller's name may hold brackets with another number.
    return /<([^<>]*)>[^<>]*$/.exec(this.callerid)?.[1] ?? this.callerid
  }

  /** The PBX has a word in place of a number that was withheld. */
  get isAnonymous(): boolean {
    return !/\d/.test(this.callerExtension)
  }

  get callerName(): string {
    const number = this.callerExtension
    return readableNumber(
      store.state.contacts?.getByExtension(number)?.name ||
        getVoicemailContactMatch(number)?.name ||
        this.callerid.replace(/<[^<>]*(?:>[^<>]*)?$/, '').trim() ||
        number,
    )
  }

  get getDuration(): string {
    return formatClockTime(this.duration)
  }
}
