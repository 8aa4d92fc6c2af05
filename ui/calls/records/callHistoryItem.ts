// One call of the user's history.
import {
  CallDirection,
  type CallContactRecord,
  type CallHistoryCallType,
  type CallRecord,
} from '#ui/calls/callHistory.wire.ts'

export interface CallContact extends CallContactRecord {
  providerId?: string
}

export class CallHistoryItem {
  id: string
  remoteNumber: string
  remoteName: string
  duration: number
  timestamp: number
  direction: CallDirection
  type: CallHistoryCallType
  contactInfo: CallContact | undefined

  constructor(record: CallRecord & { contactInfo?: CallContact }) {
    this.id = record.id
    this.remoteNumber = record.remoteNumber
    this.remoteName = record.remoteName
    this.duration = record.duration
    this.timestamp = record.timestamp
    this.direction = record.direction
    this.type = record.type
    this.contactInfo = withProviderId(record.contact_info ?? record.contactInfo)
  }

  /** Builds an item from a record as the PBX sends it or as the local store keeps it. */
  static copyConstruct(record: CallRecord | CallHistoryItem): CallHistoryItem {
    return new CallHistoryItem(record)
  }

  get incoming(): boolean {
    return this.direction === CallDirection.INCOMING
  }

  get missed(): boolean {
    return this.direction === CallDirection.MISSED
  }

  get outgoing(): boolean {
    return this.direction === CallDirection.OUTGOING
  }
}

function withProviderId(contact: CallContact | undefined): CallContact | undefined {
  if (!contact?.provider_id || contact.providerId) return contact
  return { ...contact, providerId: contact.provider_id }
}
