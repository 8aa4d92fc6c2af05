// What a member can do to a group. All but the conference and the meeting ask first, and then act on the group that the
// question was about.
import { Conference } from '#ui/calls/engine/records/conference.ts'
import { chatName, confirmDeletion } from '#ui/chat/menus/deleteSession.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { ChatUser } from '#ui/chat/records/surroundings.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { distinctName } from '#ui/state/directory/namesakes.ts'
import { useModalsStore } from '#ui/state/modals.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { dispatch, store } from '#ui/state/store.ts'

const MAX_CONFERENCE_PARTICIPANTS = 20

const { confirm } = useConfirmDialog()

const othersAmong = (participants: readonly ChatUser[]): Contact[] =>
  participants
    .filter((member) => member instanceof Contact)
    .filter(({ extension }) => extension !== store.state.currentUser.extension)

export const organizeMeeting = ({ id, name }: ChatSession, participants: readonly ChatUser[]): void =>
  useModalsStore().updateOrganizeMeetingModalData({
    participants: othersAmong(participants),
    chatSessionId: id,
    chatSessionName: name,
  })

/** Leads to the conferences page with the other members picked. */
export async function setupConference(participants: readonly ChatUser[]): Promise<void> {
  if (participants.length > MAX_CONFERENCE_PARTICIPANTS) {
    await confirm({
      title: t('chat.conference-call'),
      description: t('chat.you-cannot-create-conference-with-more-than-20-participants'),
      confirmLabel: t('common.ok'),
      cancelButton: false,
    })
    return
  }
  await dispatch('conferencing/setSelectedConference', new Conference({ name: 'New Instant Conference' }))
  await dispatch('conferencing/setCreatingConferenceParticipants', othersAmong(participants))
  await openRoute({ name: RouteNames.VOICE_CONFERENCES })
}

export async function transformIntoShared(sessionId: string): Promise<void> {
  const isConfirmed = await confirm({
    title: t('chat.transform-into-shared-group'),
    description: [
      t('chat.transform-to-shared-group-confirmation'),
      t('chat.transform-to-shared-group-explanation'),
    ],
    confirmLabel: t('chat.transform'),
  })
  if (isConfirmed) ChatAPI.sessionGroupTransformIntoShared(sessionId)
}

export async function leaveGroup(sessionId: string): Promise<void> {
  const isConfirmed = await confirm({
    title: t('chat.leave-group-modal-title'),
    about: chatName(sessionId),
    description: [t('chat.leave-group-modal-message1'), t('chat.leave-group-modal-message2')],
    confirmLabel: t('chat.leave'),
    confirmVariant: 'danger',
  })
  if (isConfirmed) ChatAPI.sessionGroupLeave(sessionId)
}

export async function leaveAndDeleteGroup(sessionId: string): Promise<void> {
  if (!(await confirmDeletion(sessionId, 'chat.leave-delete-group-modal-title'))) return
  ChatAPI.sessionGroupLeaveAndDelete(sessionId)
  await dispatch('threads/hideThreadPanel')
  await openRoute({ name: RouteNames.NO_ACTIVE_SESSION, params: { sessions: 'chat' } })
}

export async function kickParticipant(sessionId: string, member: ChatUser): Promise<void> {
  const isConfirmed = await confirm({
    title: t('chat.remove-participant-modal-title'),
    description: t('chat.remove-participant-modal-message', { name: distinctName(member) }),
    confirmLabel: t('common.remove'),
    confirmVariant: 'danger',
  })
  if (isConfirmed) ChatAPI.sessionGroupKickParticipant(sessionId, member.user_id)
}

export async function assignAsAdmin(sessionId: string, member: ChatUser): Promise<void> {
  const isUser = member.user_id === store.state.currentUser.user_id
  const isConfirmed = await confirm({
    title: t('chat.chat-admin'),
    description: isUser
      ? t('chat.assign-youself-details')
      : t('chat.assign-participant-as-admin-details', { name: distinctName(member) }),
    confirmLabel: t('chat.assign'),
  })
  if (isConfirmed) ChatAPI.transferAdmin(sessionId, member.user_id)
}
