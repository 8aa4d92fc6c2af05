// What the session needs of text messages (SMS) and voicemail.
import type { useVoicemailStore } from '#ui/calls/engine/voicemail/voicemailStore.ts'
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

export type Voicemail = ReturnType<typeof useVoicemailStore>
