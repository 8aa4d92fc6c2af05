// People: the directory, who is there, and what single users have changed about themselves.
import { hasTexts } from '#ui/foundation/checks.ts'
import { useAttentionStore } from '#ui/state/attention.ts'
import { pinia } from '#ui/state/pinia.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import type { PhoneInfoStatus } from '#ui/state/values.ts'
import type {
  AvatarEvent,
  CallerIdEvent,
  ClientsReply,
  DndEvent,
  NudgeEvent,
  PhoneEvent,
} from '#ui/session/account.wire.ts'
import { failAvatarChange } from '#ui/session/avatarFailure.ts'
import type { DepartmentRecordsReply, DepartmentsReply, ExtensionsReply } from '#ui/session/directory.wire.ts'
import { engine } from '#ui/state/engines/engines.ts'
import type { PresenceEvent, PresenceReply } from '#ui/session/presence.wire.ts'
import {
  handleStatusDurationFromLocalStorage,
  showPresenceNotification,
} from '#ui/session/presenceNotices.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { INIT_ACTION_ID } from '#ui/session/requests/pbxData.ts'
import { route, type Frame, type Route } from '#ui/session/routing/route.ts'
import { session } from '#ui/state/session/session.ts'
import { startMcpServerIfEnabled, updateMcpContacts } from '#ui/session/assistantServer.ts'
import { updateSavedAccountData } from '#ui/session/handshake/savedAccount.ts'
import type { VoicemailReply, VoicemailsReply } from '#ui/session/voicemail.wire.ts'

async function takeExtensions(reply: ExtensionsReply): Promise<void> {
  updateSavedAccountData(reply)
  await dispatch('loadExtensions', reply)
  if (reply.actionid !== INIT_ACTION_ID) {
    void updateMcpContacts()
    return
  }
  // The first list of a session says who the user is.
  const { extension, name } = store.state.currentUser
  engine('softphone').authSIP({ extension, name }, session.currentUserSecret)
  void startMcpServerIfEnabled()
}

async function takeExpiry(my_expiry: number): Promise<void> {
  await dispatch('presence/updateExpiration', { my_expiry })
  handleStatusDurationFromLocalStorage(my_expiry)
}

async function takePresence(event: PresenceEvent): Promise<void> {
  showPresenceNotification(event, store.state.presence.presence)
  // The user's own status is never seen with the end of another one.
  if (event.my_expiry !== undefined) await takeExpiry(event.my_expiry)
  await dispatch('presence/updateExtensionPresence', event)
  engine('callManager').onExtensionStatusChangeHandler(event.info.ex)
}

const VOICEMAIL_TEXTS = ['file_name', 'callerid']

export const accountReplies: Record<string, Route> = {
  // A picture that is taken comes back as an event.
  set_avatar: ({ error_code }) => error_code && failAvatarChange(),
  extensions: route(
    // A door or a lift has an extension, too, and no user.
    { lists: { extensions: ['name', 'extension'], archived: ['user_id'] } },
    takeExtensions,
  ),
  cmd_departments: ({ departments }) =>
    Array.isArray(departments) &&
    commit('SET_DEPARTMENTS', departments.map(String) satisfies DepartmentsReply['departments']),
  cmd_departments_v2: route({ lists: { departments: ['name'] } }, (reply: DepartmentRecordsReply) =>
    commit('SET_V2_DEPARTMENTS', reply.departments),
  ),
  presence: route({ lists: { extensions: ['ex'], statuses: [] } }, async (reply: PresenceReply) => {
    await dispatch('presence/loadPresence', reply)
    handleStatusDurationFromLocalStorage(reply.my_expiry)
  }),
  clients: route({ lists: { clients: ['username'] } }, ({ clients }: ClientsReply) =>
    commit('SET_CVPROXY_CLIENTS', clients),
  ),
  set_phone_numbers: ({ error_code }) => engine('contacts').takeNumbersAnswer(error_code === undefined),
  voicemails: route(
    { lists: { new: VOICEMAIL_TEXTS, old: VOICEMAIL_TEXTS, urgent: VOICEMAIL_TEXTS } },
    (lists: VoicemailsReply) => engine('voicemail').loadVoicemails(lists),
  ),
  get_voicemail: (frame) => {
    const file = hasTexts(frame, 'content', 'format', 'file_name')
      ? (frame as Frame & VoicemailReply)
      : undefined
    emitter.emit('got-voicemail', String(frame.actionid), file)
  },
}

export const accountEvents: Record<string, Route> = {
  event_presence: route({ records: { info: ['ex'] } }, takePresence),
  event_avatar: route({ texts: ['from', 'file_name'] }, (event: AvatarEvent) =>
    commit('updateContactAvatar', event),
  ),
  event_dnd: route({ texts: ['extension'] }, (event: DndEvent) => {
    commit('UPDATE_CONTACT_DND_STATUS', event)
    engine('callManager').onExtensionStatusChangeHandler(event.extension)
  }),
  event_phone: route({ texts: ['extension'] }, ({ extension, hint }: PhoneEvent) => {
    commit('UPDATE_CONTACT_HINT', { extension, hint: hint as PhoneInfoStatus })
    engine('callManager').onExtensionStatusChangeHandler(extension)
  }),
  event_callerid: route({}, ({ block, next }: CallerIdEvent) =>
    commit('SET_BLOCK_CALLER_ID_STATUS', { block, next }),
  ),
  event_ue_nudge: route({ texts: ['from'] }, ({ from }: NudgeEvent) =>
    useAttentionStore(pinia).setReceivedAttentionRequestExtension(from),
  ),
}
