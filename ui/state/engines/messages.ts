// What the session needs of text messages (SMS) and voicemail.
import type { useVoicemailStore } from '#ui/calls/engine/voicemail/voicemailStore.ts'
import type { smsEngine } from '#ui/sms/engine/register.ts'

export type Sms = typeof smsEngine

export type Voicemail = ReturnType<typeof useVoicemailStore>
