// What the session needs of text messages (SMS) and voicemail.
import type { VoicemailsReply } from '#ui/session/voicemail.wire.ts'
import type { Contact } from '#ui/state/directory/contact.ts'

export interface Sms {
  /** Opens the conversation with the contact; asks first where they have several numbers. */
  sendSMS(contact: Contact): unknown
  /** Opens the conversation. */
  selectConversation(sessionId: string): unknown
  handleCvpEvent(event: Record<string, unknown> & { event: string }): unknown
  /** The text of a reply, which the engine parses itself. */
  handleCvpAction(text: string): unknown
  /** Makes SMS the open tab. */
  selectSmsTab(): unknown
  clearState(): void
}

export interface Voicemail {
  loadVoicemails(lists: Pick<VoicemailsReply, 'new' | 'old' | 'urgent'>): void
  clearAllVoicemailData(): void
}
