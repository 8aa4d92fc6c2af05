// The engines by their names, each with its own type: what the floors below may ask of them.
import type { branding } from '#ui/about/engine/branding.ts'
import type { usageReport } from '#ui/about/engine/register.ts'
import type { callManager } from '#ui/calls/engine/callmanager/callManager.ts'
import type { conferences } from '#ui/calls/engine/conferencing/conferences.ts'
import type { MediaManager } from '#ui/calls/engine/devices/mediaManager.ts'
import type { HeadsetIntegration } from '#ui/calls/engine/headset/headsetIntegration.ts'
import type { CallHistoryModule } from '#ui/calls/engine/history/callHistoryModule.ts'
import type { CallPopup } from '#ui/calls/engine/popup/callPopup.ts'
import type { Softphone } from '#ui/calls/engine/softphone/softphone.ts'
import type { useVoicemailStore } from '#ui/calls/engine/voicemail/voicemailStore.ts'
import type { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type * as chatDatabase from '#ui/chat/engine/chatDatabase.ts'
import type { eventHandlers } from '#ui/chat/engine/events/handlers.ts'
import type { contacts } from '#ui/contacts/engine/register.ts'
import type { integrations } from '#ui/crm/engine/register.ts'
import type { loginActor } from '#ui/login/engine/loginActor.ts'
import type * as singleSignOn from '#ui/login/engine/singleSignOn.ts'
import type { updateNotificationCount } from '#ui/notifications/engine/badge.ts'
import type { NotificationManager } from '#ui/notifications/engine/notificationManager.ts'
import type { smsEngine } from '#ui/sms/engine/register.ts'
import type { ContactCentre } from '#ui/state/engines/contactCentre.ts'
import type { Meetings } from '#ui/state/engines/meetings.ts'
import type { MeetingSession } from '#ui/state/engines/meetingSession.ts'
import type { updates } from '#ui/updates/engine/register.ts'

export type CallManager = typeof callManager
export type ChatEngine = typeof ChatAPI
export type Conferencing = typeof conferences
export type Integrations = typeof integrations

/** An event of the chat server: its name and whatever the event brings. Times are 64-bit integers. */
export type ChatEvent = Record<string, unknown> & { event: string }

/** The operations of the chat engine that take an event as it comes. */
export type ChatEventHandler = keyof typeof eventHandlers

/** The same operations for callers that only notify, and wait for no result. */
type Raising<Operations> = {
  [Name in keyof Operations]: Operations[Name] extends (...given: infer Given) => unknown
    ? (...given: Given) => unknown
    : never
}

export interface Engines {
  branding: typeof branding
  /** Makes the history of the user who has just signed in. */
  callHistory: { create(link: ConstructorParameters<typeof CallHistoryModule>[0]): CallHistoryModule }
  callManager: CallManager
  callPopup: CallPopup
  chat: ChatEngine
  chatDatabase: Pick<typeof chatDatabase, 'initDatabase'>
  conferencing: Conferencing
  contactCentre: ContactCentre
  contacts: typeof contacts
  headset: HeadsetIntegration
  integrations: Integrations
  login: Pick<typeof loginActor, 'send' | 'getSnapshot'>
  mediaManager: MediaManager
  meetings: Meetings
  meetingSession: MeetingSession
  notifications: Raising<
    typeof NotificationManager & { updateNotificationCount: typeof updateNotificationCount }
  >
  singleSignOn: Pick<typeof singleSignOn, 'processSsoLoginParams'>
  sms: typeof smsEngine
  softphone: Softphone
  updates: typeof updates
  usageReport: typeof usageReport
  voicemail: ReturnType<typeof useVoicemailStore>
}
