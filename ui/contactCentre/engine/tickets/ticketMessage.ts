// One message of a conversation with a customer: a text, a mail, or what has happened to the conversation.
import {
  MessageSenderType,
  OmniContentType,
  OmniMessageStatus,
  type OmniMailFields,
  type OmniRoomEventRecord,
} from '#ui/contactCentre/omni.wire.ts'
import type { FileAttachment } from '#ui/contactCentre/records/fileAttachment.ts'
import type { DraftAttachment } from '#ui/contactCentre/records/ticketDraft.ts'
import { useCurrentAgentStore } from '#ui/state/currentAgent.ts'

/** What only mails have. */
export type MailFields = Omit<OmniMailFields, 'in_reply_to'> & {
  inReplyTo: string
  /** The HTML as it came from a stranger: `cleanMail` makes it fit to show, to quote and to send. */
  rawHtml: string
}

interface MessageFields {
  id: string
  /** In nanoseconds since the epoch. */
  time: number
  /** The service may leave out or write null what is empty. */
  from?: string | null | undefined
  message?: string | null
  contentType?: OmniContentType
  status?: OmniMessageStatus | undefined
  survey?: boolean | undefined
  private?: boolean
  event?: OmniRoomEventRecord | undefined
  files?: FileAttachment[]
  mail?: MailFields | undefined
  templateData?: unknown
}

const isAgentId = (id: string) => id.toUpperCase().startsWith(MessageSenderType.AGENT)

export class TicketMessage {
  /** WhatsApp gives a message another id once it was sent. */
  id: string
  time: number
  /** An agent's id, "BOT", "BUSINESS_OWNER", or the customer's id. */
  readonly from: string
  readonly message: string
  contentType: OmniContentType
  status: OmniMessageStatus
  /** The message belongs to the questions that the customer is asked at the end. */
  readonly survey: boolean
  /** The message is for colleagues alone. */
  readonly private: boolean
  /** What has happened to the conversation, in place of a text: see `eventText`. */
  readonly event: OmniRoomEventRecord | undefined
  files: FileAttachment[]
  readonly mail: MailFields | undefined
  /** The data of a template, for sending it again. */
  readonly templateData: unknown
  /** The service knows the message, and takes nothing else under its id. */
  isTaken = true
  /** For a message that isn't taken: the ids of the last ones that were, as it was written. */
  follows: readonly string[] = []
  /** The files of a failed sending, for the next try. */
  draftAttachments: DraftAttachment[] = []

  constructor(fields: MessageFields) {
    this.id = fields.id
    this.time = fields.time
    this.from = fields.from ?? ''
    this.message = fields.message ?? ''
    this.contentType = fields.contentType ?? OmniContentType.TEXT
    this.status = fields.status ?? OmniMessageStatus.SENDING
    this.survey = fields.survey ?? false
    this.private = fields.private ?? false
    this.event = fields.event
    this.files = fields.files ?? []
    this.mail = fields.mail
    this.templateData = fields.templateData
  }

  get isSending(): boolean {
    return this.status === OmniMessageStatus.SENDING
  }
  get isSeen(): boolean {
    return this.status === OmniMessageStatus.SEEN
  }
  get isFailed(): boolean {
    return this.status === OmniMessageStatus.FAILED
  }
  get isMyMessage(): boolean {
    return this.from === useCurrentAgentStore().agentId
  }
  get isBotMessage(): boolean {
    return this.from === MessageSenderType.BOT
  }
  get isEventMessage(): boolean {
    return this.event !== undefined
  }
  /** The message comes from this side: from an agent, the bot or the company's own account. */
  get isOutgoing(): boolean {
    return this.isBotMessage || this.from === MessageSenderType.BUSINESS_OWNER || isAgentId(this.from)
  }
  get isIncoming(): boolean {
    return !this.isOutgoing && !this.isEventMessage
  }
  get isCustomerOrOtherAgentMessage(): boolean {
    return this.isIncoming || this.isBotMessage || (isAgentId(this.from) && !this.isMyMessage)
  }

  getFileById(id: string): FileAttachment | undefined {
    return this.files.find((file) => file.id === id)
  }
}
