// How the screens lie within each other, where their addresses lead, and who may see them. Which of them this program
// has is told by screens.ts.
import type { NavigationGuardWithThis, RouteMeta } from 'vue-router'
import { dashboardCheck, liveMeetingCheck, preJoinCheck } from '#ui/app/router/entryChecks.ts'
import { FeatureFlag } from '#ui/app/router/routeMeta.ts'
import { RouteNames, type RouteConstant } from '#ui/state/routes/routeNames.ts'

export interface RouteNode {
  at: RouteConstant
  /** Where the bare address leads. */
  redirect?: RouteConstant
  /** Where any other address below this one leads. */
  otherwise?: RouteConstant
  meta?: RouteMeta
  /** The view's inputs, by the parameters of the address that they come from. */
  props?: Record<string, string>
  beforeEnter?: NavigationGuardWithThis<undefined>
  children?: readonly RouteNode[]
}

const contactCentre = { features: [FeatureFlag.ContactCenterEdition] }
const templateEditor = {
  features: [FeatureFlag.ContactCenterEdition, FeatureFlag.SupervisorEdition],
  featureDisabledRedirect: RouteNames.PREFERENCES_WHATSAPP_TEMPLATES,
  hideAutoSaveInfo: true,
} as const

const login: RouteNode = {
  at: 'LOGIN',
  redirect: 'LOGIN_NORMAL',
  otherwise: 'LOGIN_NORMAL',
  meta: { guestOnly: true },
  children: [
    { at: 'LOGIN_NORMAL' },
    { at: 'LOGIN_FIRST_TIME' },
    { at: 'LOGIN_PASSWORD_RESET' },
    { at: 'LOGIN_TFA' },
    { at: 'LOGIN_CHOOSE_EDITION' },
  ],
}

const voice: RouteNode = {
  at: 'HOME_VOICE',
  redirect: 'VOICE_CALL_HISTORY_ALL',
  children: [
    {
      at: 'VOICE_CALL_HISTORY',
      redirect: 'VOICE_CALL_HISTORY_ALL',
      children: [
        { at: 'VOICE_CALL_HISTORY_ALL' },
        { at: 'VOICE_CALL_HISTORY_MISSED' },
        { at: 'VOICE_CALL_HISTORY_DIALED' },
      ],
    },
    {
      at: 'VOICE_VOICEMAILS',
      redirect: 'VOICE_VOICEMAILS_NEW',
      children: [{ at: 'VOICE_VOICEMAILS_NEW' }, { at: 'VOICE_VOICEMAILS_OLD' }],
    },
    {
      at: 'VOICE_PARKED_CALLS',
      redirect: 'VOICE_PARKED_CALLS_ALL',
      children: [{ at: 'VOICE_PARKED_CALLS_ALL' }, { at: 'VOICE_PARKED_CALLS_MY' }],
    },
    { at: 'VOICE_CONFERENCES' },
  ],
}

const meeting: RouteNode = {
  at: 'MEETING',
  redirect: 'MEETING_LIST',
  otherwise: 'MEETING_CREATE',
  children: [
    { at: 'MEETING_CREATE' },
    { at: 'MEETING_JOIN' },
    { at: 'MEETING_SCHEDULE' },
    { at: 'MEETING_LIST' },
    { at: 'MEETING_LIVE', beforeEnter: liveMeetingCheck },
  ],
}

const preferences: RouteNode = {
  at: 'PREFERENCES',
  redirect: 'PREFERENCES_PHONE',
  otherwise: 'PREFERENCES_PHONE',
  children: [
    {
      at: 'PREFERENCES_PHONE',
      redirect: 'PREFERENCES_PHONE_GENERAL',
      children: [
        { at: 'PREFERENCES_PHONE_GENERAL' },
        { at: 'PREFERENCES_PHONE_EMERGENCY', meta: { features: [FeatureFlag.EmergencyLocation] } },
      ],
    },
    { at: 'PREFERENCES_AUDIO' },
    { at: 'PREFERENCES_ALERTS' },
    {
      at: 'PREFERENCES_MODULES',
      redirect: 'PREFERENCES_MODULES_CALL_POPUP',
      children: [
        {
          at: 'PREFERENCES_MODULES_CALL_POPUP',
          redirect: 'PREFERENCES_MODULES_CALL_STARTED',
          children: [
            { at: 'PREFERENCES_MODULES_CALL_STARTED' },
            { at: 'PREFERENCES_MODULES_CALL_ANSWERED' },
            { at: 'PREFERENCES_MODULES_CALL_FINISHED' },
          ],
        },
        { at: 'PREFERENCES_MODULES_CLICK_TO_DIAL', meta: { hideAutoSaveInfo: true } },
      ],
    },
    { at: 'PREFERENCES_MEETING' },
    { at: 'PREFERENCES_CHAT' },
    { at: 'PREFERENCES_CRM' },
    { at: 'PREFERENCES_APPEARANCE' },
    { at: 'PREFERENCES_OTHER' },
    { at: 'PREFERENCES_MCP' },
    { at: 'PREFERENCES_DEVELOPER' },
    { at: 'PREFERENCES_DEVELOPER_DATABASE' },
    { at: 'PREFERENCES_WHATSAPP_TEMPLATES', meta: { ...contactCentre, hideAutoSaveInfo: true } },
    { at: 'PREFERENCES_WHATSAPP_TEMPLATES_CREATE', meta: templateEditor },
    { at: 'PREFERENCES_WHATSAPP_TEMPLATES_REVIEW', meta: templateEditor },
  ],
}

const home: RouteNode = {
  at: 'HOME',
  redirect: 'HOME_VOICE',
  meta: { requiresAuth: true },
  children: [
    { at: 'HOME_PERSONAL_INFO' },
    voice,
    { at: 'HOME_MESSAGING', meta: contactCentre },
    { at: 'HOME_EMAIL', meta: contactCentre },
    { at: 'HOME_DASHBOARD', beforeEnter: dashboardCheck },
    { at: 'HOME_VOICEMAIL' },
    { at: 'HOME_PARKED_CALLS' },
    meeting,
    { at: 'MEETING_PRE_JOIN', beforeEnter: preJoinCheck, props: { meetingNumber: 'meeting_number' } },
    {
      at: 'HOME_CONTACTS',
      children: [{ at: 'ADD_EXTERNAL_CONTACT' }, { at: 'UPLOAD_CSV' }, { at: 'MERGE_CONTACTS' }],
    },
    { at: 'HOME_GROUP_CHAT_TAB', meta: { features: [FeatureFlag.CreateGroupChat] } },
    { at: 'CONTACT_DETAIL', props: { extension: 'extension' } },
    { at: 'ARCHIVED_DETAIL', props: { userId: 'user_id' } },
    { at: 'CONFERENCE_DETAIL', props: { confid: 'confid' } },
    { at: 'GROUP_CHAT_DETAIL', props: { sessionId: 'sessionId' } },
    { at: 'SMS_DETAIL', props: { sessionId: 'sessionId' } },
    preferences,
    {
      at: 'HELP',
      redirect: 'HELP_ABOUT',
      otherwise: 'HELP_ABOUT',
      children: [{ at: 'HELP_ABOUT' }, { at: 'HELP_FEEDBACK' }, { at: 'HELP_LOGS' }],
    },
    { at: 'NO_ACTIVE_SESSION', props: { sessions: 'sessions' } },
  ],
}

export const routeTree: readonly RouteNode[] = [login, home]
