// What a composer holds before it is sent.

/** Where a mention stands in the composer's text: from its at sign through the name's last character. */
export interface MentionPosition {
  user_id: string
  name: string
  start: number
  end: number
}

/** The message that is being edited; its id is empty while none is. */
export interface EditingMessage {
  id: string
  original_content: string
  msg_type: string
  mentions: MentionPosition[]
}

/** A voice message that waits to be sent; without its sounds while it is being converted. */
export interface VoiceDraft {
  sound?: Blob
  converted?: Blob
  /** The user has sent the message, which goes as soon as it is converted. */
  isSent?: boolean
}

export class MessageDraft {
  content: string
  replyMsgId: string | null
  /** The files that wait to be sent. */
  clipboardFiles: File[]
  editingMessage: EditingMessage
  /** What was being written when the edit began. */
  interrupted?: { readonly draft: MessageDraft; readonly mentions: readonly MentionPosition[] } | undefined

  constructor(
    content = '',
    replyMsgId: string | null = null,
    clipboardFiles: File[] = [],
    editing: Partial<EditingMessage> = {},
  ) {
    this.content = content
    this.replyMsgId = replyMsgId
    this.clipboardFiles = clipboardFiles
    const { id = '', original_content = '', msg_type = '', mentions = [] } = editing
    this.editingMessage = { id, original_content, msg_type, mentions }
  }
}
