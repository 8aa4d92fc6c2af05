// The screens that this program has. A new one is a line here; its place in the tree gives it its address.
import type { RouteComponent } from 'vue-router'
import { isDesktop } from '#ui/foundation/desktop.ts'
import type { RouteConstant } from '#ui/state/routes/routeNames.ts'
import AuthForm from '#ui/login/AuthForm.vue'
import LoginPage from '#ui/login/LoginPage.vue'

/** A component, or a function that loads it when somebody goes there. */
export type Screen = RouteComponent | (() => Promise<RouteComponent>)

const callHistory = () => import('#ui/calls/voice/history/CallHistoryWrapper.vue')
const parkedCalls = () => import('#ui/calls/voice/parked/ParkedCallsTab.vue')
const voicemails = () => import('#ui/calls/voice/voicemail/VoicemailTab.vue')

export const screens: Partial<Record<RouteConstant, Screen>> = {
  LOGIN: LoginPage,
  LOGIN_NORMAL: AuthForm,
  LOGIN_FIRST_TIME: () => import('#ui/login/passwords/FirstLogin.vue'),
  LOGIN_PASSWORD_RESET: () => import('#ui/login/passwords/ResetPassword.vue'),
  LOGIN_TFA: () => import('#ui/login/TFA.vue'),
  LOGIN_CHOOSE_EDITION: () => import('#ui/login/ChooseEdition.vue'),
  HOME: () => import('#ui/shell/Home.vue'),
  HOME_DASHBOARD: () => import('#ui/dashboards/Dashboard.vue'),
  HOME_CONTACTS: () => import('#ui/contacts/page/Contacts.vue'),
  HOME_MESSAGING: () => import('#ui/contactCentre/messaging/Messaging.vue'),
  HOME_EMAIL: () => import('#ui/contactCentre/email/Email.vue'),
  HOME_PERSONAL_INFO: () => import('#ui/contacts/info/PersonalInfo.vue'),
  ADD_EXTERNAL_CONTACT: () => import('#ui/contacts/form/CreateNewExternalContact.vue'),
  ARCHIVED_DETAIL: () => import('#ui/contacts/colleague/ContactTab.vue'),
  CONFERENCE_DETAIL: () => import('#ui/calls/conference/ConferencePage.vue'),
  CONTACT_DETAIL: () => import('#ui/contacts/colleague/ContactWithSidebar.vue'),
  GROUP_CHAT_DETAIL: () => import('#ui/chat/groups/GroupChat.vue'),
  HOME_GROUP_CHAT_TAB: () => import('#ui/chat/groups/GroupChatTab.vue'),
  MEETING: () => import('#ui/meetings/tab/MeetingPage.vue'),
  MEETING_CREATE: () => import('#ui/meetings/tab/CreateMeetingView.vue'),
  MEETING_JOIN: () => import('#ui/meetings/tab/JoinMeetingView.vue'),
  MEETING_LIST: () => import('#ui/meetings/list/MeetingListView.vue'),
  MEETING_LIVE: () => import('#ui/meetings/live/InMeetingView.vue'),
  MEETING_PRE_JOIN: () => import('#ui/meetings/preJoin/InternalPreJoin.vue'),
  MEETING_SCHEDULE: () => import('#ui/meetings/schedule/ScheduleMeetingView.vue'),
  MERGE_CONTACTS: () => import('#ui/contacts/merge/MergeContacts.vue'),
  NO_ACTIVE_SESSION: () => import('#ui/chat/view/NoActiveSessionView.vue'),
  PREFERENCES: () => import('#ui/preferences/Preferences.vue'),
  PREFERENCES_ALERTS: () => import('#ui/preferences/PreferencesAlerts.vue'),
  PREFERENCES_APPEARANCE: () => import('#ui/preferences/PreferencesAppearance.vue'),
  PREFERENCES_AUDIO: () => import('#ui/preferences/audio/PreferencesAudio.vue'),
  PREFERENCES_CHAT: () => import('#ui/preferences/chat/PreferencesChat.vue'),
  PREFERENCES_CRM: () => import('#ui/preferences/crm/PreferencesCRM.vue'),
  ...(isDesktop && {
    PREFERENCES_MCP: () => import('#ui/preferences/assistant/PreferencesDeveloperMcp.vue'),
  }),
  PREFERENCES_MEETING: () => import('#ui/preferences/meeting/PreferencesMeeting.vue'),
  PREFERENCES_MODULES: () => import('#ui/preferences/modules/PreferencesModules.vue'),
  PREFERENCES_MODULES_CALL_ANSWERED: () => import('#ui/calls/popup/CallAnswered.vue'),
  PREFERENCES_MODULES_CALL_FINISHED: () => import('#ui/calls/popup/CallFinished.vue'),
  PREFERENCES_MODULES_CALL_POPUP: () => import('#ui/calls/popup/PreferencesCallPopupModule.vue'),
  PREFERENCES_MODULES_CALL_STARTED: () => import('#ui/calls/popup/CallStarted.vue'),
  PREFERENCES_MODULES_CLICK_TO_DIAL: () => import('#ui/preferences/modules/PreferencesClickToDialModule.vue'),
  PREFERENCES_OTHER: () => import('#ui/preferences/PreferencesOther.vue'),
  PREFERENCES_PHONE: () => import('#ui/preferences/phone/PreferencesPhone.vue'),
  PREFERENCES_PHONE_EMERGENCY: () => import('#ui/preferences/phone/PreferencesEmergencyLocation.vue'),
  PREFERENCES_PHONE_GENERAL: () => import('#ui/preferences/phone/PhoneGeneral.vue'),
  PREFERENCES_WHATSAPP_TEMPLATES: () =>
    import('#ui/contactCentre/whatsappTemplates/PreferencesWhatsappTemplates.vue'),
  PREFERENCES_WHATSAPP_TEMPLATES_CREATE: () =>
    import('#ui/contactCentre/whatsappTemplates/PreferencesWhatsappTemplateCreate.vue'),
  PREFERENCES_WHATSAPP_TEMPLATES_REVIEW: () =>
    import('#ui/contactCentre/whatsappTemplates/PreferencesWhatsappTemplateReview.vue'),
  HOME_PARKED_CALLS: parkedCalls,
  HOME_VOICE: () => import('#ui/calls/voice/VoiceTab.vue'),
  HOME_VOICEMAIL: voicemails,
  UPLOAD_CSV: () => import('#ui/contacts/import/UploadCSV.vue'),
  SMS_DETAIL: () => import('#ui/sms/SmsMessagesView.vue'),
  VOICE_CALL_HISTORY_ALL: callHistory,
  VOICE_CALL_HISTORY_DIALED: callHistory,
  VOICE_CALL_HISTORY_MISSED: callHistory,
  VOICE_CONFERENCES: () => import('#ui/calls/voice/conferences/ConferencesTab.vue'),
  VOICE_PARKED_CALLS_ALL: parkedCalls,
  VOICE_PARKED_CALLS_MY: parkedCalls,
  VOICE_VOICEMAILS_NEW: voicemails,
  VOICE_VOICEMAILS_OLD: voicemails,
  HELP: () => import('#ui/about/HelpView.vue'),
  HELP_ABOUT: () => import('#ui/about/AboutTab.vue'),
  HELP_FEEDBACK: () => import('#ui/about/FeedbackTab.vue'),
  HELP_LOGS: () => import('#ui/logViewer/LogViewer.vue'),
}
