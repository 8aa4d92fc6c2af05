// Every screen's place: its constant, its route's name, its address. A route is registered when its screen exists.
import type { RouteRecordInfo } from 'vue-router'

const places = {
  LOGIN: { name: 'Login', path: '/login' },
  LOGIN_NORMAL: { name: 'Login.Normal', path: '/login' },
  LOGIN_FIRST_TIME: { name: 'Login.FirstTime', path: '/login/first-time' },
  LOGIN_PASSWORD_RESET: { name: 'Login.PasswordReset', path: '/login/reset-password' },
  LOGIN_TFA: { name: 'Login.TFA', path: '/login/tfa' },
  LOGIN_CHOOSE_EDITION: { name: 'Login.ChooseEdition', path: '/login/choose-edition' },
  HOME: { name: 'Home', path: '/' },
  HOME_PERSONAL_INFO: { name: 'Home.PersonalInfo', path: '/personalinfo' },
  HOME_VOICE: { name: 'Home.Voice', path: '/voice' },
  VOICE_CALL_HISTORY: { name: 'Home.Voice.CallHistory', path: '/voice/call-history' },
  VOICE_CALL_HISTORY_ALL: { name: 'Home.Voice.CallHistory.All', path: '/voice/call-history/all' },
  VOICE_CALL_HISTORY_MISSED: { name: 'Home.Voice.CallHistory.Missed', path: '/voice/call-history/missed' },
  VOICE_CALL_HISTORY_DIALED: { name: 'Home.Voice.CallHistory.Dialed', path: '/voice/call-history/dialed' },
  VOICE_VOICEMAILS: { name: 'Home.Voice.Voicemails', path: '/voice/voicemails' },
  VOICE_VOICEMAILS_NEW: { name: 'Home.Voice.Voicemails.New', path: '/voice/voicemails/new' },
  VOICE_VOICEMAILS_OLD: { name: 'Home.Voice.Voicemails.Old', path: '/voice/voicemails/old' },
  VOICE_PARKED_CALLS: { name: 'Home.Voice.ParkedCalls', path: '/voice/parked-calls' },
  VOICE_PARKED_CALLS_ALL: { name: 'Home.Voice.ParkedCalls.All', path: '/voice/parked-calls/all-calls' },
  VOICE_PARKED_CALLS_MY: { name: 'Home.Voice.ParkedCalls.My', path: '/voice/parked-calls/my-calls' },
  VOICE_CONFERENCES: { name: 'Home.Voice.Conferences', path: '/voice/conferences' },
  HOME_MESSAGING: { name: 'Home.Messaging', path: '/messaging' },
  HOME_EMAIL: { name: 'Home.Email', path: '/email' },
  HOME_DASHBOARD: { name: 'Home.Dashboard', path: '/dashboard' },
  HOME_VOICEMAIL: { name: 'Home.Voicemail', path: '/voicemail' },
  HOME_PARKED_CALLS: { name: 'Home.ParkedCalls', path: '/parked-calls' },
  MEETING: { name: 'Home.Meeting', path: '/meeting' },
  MEETING_CREATE: { name: 'Home.Meeting.CreateMeeting', path: '/meeting/create-meeting' },
  MEETING_JOIN: { name: 'Home.Meeting.Join', path: '/meeting/join' },
  MEETING_SCHEDULE: { name: 'Home.Meeting.Schedule', path: '/meeting/schedule' },
  MEETING_LIST: { name: 'Home.Meeting.List', path: '/meeting/list' },
  MEETING_LIVE: { name: 'Home.Meeting.Live', path: '/meeting/live' },
  MEETING_PRE_JOIN: { name: 'Home.Meeting.PreJoin', path: '/meeting/pre-join/:meeting_number' },
  HOME_CONTACTS: { name: 'Home.Contacts', path: '/contacts' },
  ADD_EXTERNAL_CONTACT: { name: 'Home.Contacts.AddExternalContact', path: '/contacts/create-new-contact' },
  UPLOAD_CSV: { name: 'Home.Contacts.UploadCSV', path: '/contacts/upload-csv' },
  MERGE_CONTACTS: { name: 'Home.Contacts.MergeContacts', path: '/contacts/merge-contacts' },
  HOME_GROUP_CHAT_TAB: { name: 'Home.GroupChatTab', path: '/groupchat' },
  CONTACT_DETAIL: { name: 'Home.Contact', path: '/contact/:extension' },
  ARCHIVED_DETAIL: { name: 'Home.Archived', path: '/archived/:user_id' },
  CONFERENCE_DETAIL: { name: 'Home.Conference', path: '/conference/:confid' },
  GROUP_CHAT_DETAIL: { name: 'Home.GroupChat', path: '/group-chat/:sessionId' },
  SMS_DETAIL: { name: 'Home.SMS', path: '/sms/:sessionId' },
  PREFERENCES: { name: 'Home.Preferences', path: '/preferences' },
  PREFERENCES_PHONE: { name: 'Home.Preferences.Phone', path: '/preferences/phone' },
  PREFERENCES_PHONE_GENERAL: { name: 'Home.Preferences.Phone.General', path: '/preferences/phone/general' },
  PREFERENCES_PHONE_EMERGENCY: {
    name: 'Home.Preferences.Phone.EmergencyLocation',
    path: '/preferences/phone/emergency-location',
  },
  PREFERENCES_AUDIO: { name: 'Home.Preferences.Audio', path: '/preferences/audio' },
  PREFERENCES_ALERTS: { name: 'Home.Preferences.Alerts', path: '/preferences/alerts' },
  PREFERENCES_MODULES: { name: 'Home.Preferences.Modules', path: '/preferences/modules' },
  PREFERENCES_MODULES_CALL_POPUP: {
    name: 'Home.Preferences.Modules.CallPopup',
    path: '/preferences/modules/call-popup',
  },
  PREFERENCES_MODULES_CALL_STARTED: {
    name: 'Home.Preferences.Modules.CallStarted',
    path: '/preferences/modules/call-popup/call-started',
  },
  PREFERENCES_MODULES_CALL_ANSWERED: {
    name: 'Home.Preferences.Modules.CallAnswered',
    path: '/preferences/modules/call-popup/call-answered',
  },
  PREFERENCES_MODULES_CALL_FINISHED: {
    name: 'Home.Preferences.Modules.CallFinished',
    path: '/preferences/modules/call-popup/call-finished',
  },
  PREFERENCES_MODULES_CLICK_TO_DIAL: {
    name: 'Home.Preferences.Modules.ClickToDial',
    path: '/preferences/modules/click-to-dial',
  },
  PREFERENCES_MEETING: { name: 'Home.Preferences.Meeting', path: '/preferences/meeting' },
  PREFERENCES_CHAT: { name: 'Home.Preferences.Chat', path: '/preferences/chat' },
  PREFERENCES_CRM: { name: 'Home.Preferences.CRM', path: '/preferences/crm' },
  PREFERENCES_APPEARANCE: { name: 'Home.Preferences.Appearance', path: '/preferences/appearance' },
  PREFERENCES_OTHER: { name: 'Home.Preferences.Other', path: '/preferences/other' },
  PREFERENCES_MCP: { name: 'Home.Preferences.Mcp', path: '/preferences/mcp' },
  PREFERENCES_DEVELOPER: { name: 'Home.Preferences.Developer', path: '/preferences/developer' },
  PREFERENCES_DEVELOPER_DATABASE: {
    name: 'Home.Preferences.Developer.Database',
    path: '/preferences/developer/database',
  },
  PREFERENCES_WHATSAPP_TEMPLATES: {
    name: 'Home.Preferences.WhatsAppTemplates',
    path: '/preferences/whatsapp-templates',
  },
  PREFERENCES_WHATSAPP_TEMPLATES_CREATE: {
    name: 'Home.Preferences.WhatsAppTemplates.Create',
    path: '/preferences/whatsapp-templates/new',
  },
  PREFERENCES_WHATSAPP_TEMPLATES_REVIEW: {
    name: 'Home.Preferences.WhatsAppTemplates.Review',
    path: '/preferences/whatsapp-templates/new/step-2',
  },
  HELP: { name: 'Home.Help', path: '/help' },
  HELP_ABOUT: { name: 'Home.Help.About', path: '/help/about' },
  HELP_FEEDBACK: { name: 'Home.Help.FeedbackForm', path: '/help/feedback' },
  HELP_LOGS: { name: 'Home.Help.Logs', path: '/help/logs' },
  NO_ACTIVE_SESSION: { name: 'Home.NoActiveSessionView', path: '/no-sessions/:sessions' },
  NOT_FOUND: { name: 'NotFound', path: '/:path(.*)*' },
} as const

type Places = typeof places
export type RouteConstant = keyof Places

/** The name of a screen's route: `router.push({ name: RouteNames.HOME_VOICE })`. */
export const RouteNames = Object.fromEntries(
  Object.entries(places).map(([constant, { name }]) => [constant, name]),
) as { readonly [Constant in keyof Places]: Places[Constant]['name'] }

export const placePath = (constant: RouteConstant): string => places[constant].path

/** Where a signed-in user starts: the shell leads on to its first screen. */
export const HOMEPAGE = { name: RouteNames.HOME } as const

type ParamNameOf<Path extends string> = Path extends `${string}/:${infer Name}` ? Name : never
type ParamsOf<Path extends string, Value> = { [Name in ParamNameOf<Path>]: Value }

declare module 'vue-router' {
  interface TypesConfig {
    /** Makes the compiler refuse unknown route names and missing parameters. */
    RouteNamedMap: {
      [Constant in keyof Places as Places[Constant]['name']]: RouteRecordInfo<
        Places[Constant]['name'],
        Places[Constant]['path'],
        ParamsOf<Places[Constant]['path'], string | number>,
        ParamsOf<Places[Constant]['path'], string>
      >
    }
  }
}
