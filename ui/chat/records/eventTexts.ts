// The sentences that event messages stand for. Names are looked up each time, so they follow the directory.
import type { MessageBody } from '#ui/chat/chat.wire.ts'
import { surroundings } from '#ui/chat/records/surroundings.ts'

const t = (key: Parameters<typeof surroundings.translate>[0], named: Record<string, string> = {}): string =>
  surroundings.translate(key, named)
const nameOf = (userId = ''): string => surroundings.userById(userId)?.name ?? t('chat.unknown-user')
const isMe = (userId?: string): boolean => userId === surroundings.currentUserId()

export function eventText(body: MessageBody): string {
  const { admin, from, participant, user_id: pinner, name: groupName = '' } = body
  switch (body.event) {
    case 'group_created':
      return isMe(admin)
        ? t('chat.you-created-group', { groupName })
        : t('chat.name-created-group', { name: nameOf(admin), groupName })
    case 'group_renamed':
      return t('chat.admin-renamed-group', { groupName })
    case 'participants_joined': {
      const joined = Array.isArray(body.participants) ? body.participants : []
      const participants = joined.map((userId) => nameOf(userId)).join(', ')
      return isMe(from)
        ? t('chat.you-added-participants', { participants })
        : t('chat.name-added-participants', { name: nameOf(from), participants })
    }
    case 'participant_left':
      return isMe(participant)
        ? t('chat.you-left-the-group')
        : t('chat.name-has-left-the-group', { name: nameOf(participant) })
    case 'participant_kicked':
      return isMe(participant)
        ? t('chat.you-have-been-removed-from-the-group')
        : t('chat.name-has-been-removed-from-the-group', { name: nameOf(participant) })
    case 'added':
      return t('chat.name-added-you-into-the-group', { name: nameOf(from), groupName })
    case 'message_pinned':
      return isMe(pinner)
        ? t('chat.you-pinned-a-message')
        : t('chat.name-pinned-a-message', { name: nameOf(pinner) })
    case 'message_unpinned':
      return isMe(pinner)
        ? t('chat.you-unpinned-a-message')
        : t('chat.name-unpinned-a-message', { name: nameOf(pinner) })
    case 'group_transformed':
      return t('chat.group-transformed-into-shared')
    case 'group_icon_updated':
      return t('chat.admin-changed-group-icon')
    default:
      return '-'
  }
}

/** A notification stands outside its conversation, so it says from which group somebody was removed. */
export function eventNotificationText(body: MessageBody, groupName: string | undefined): string {
  return body.event === 'participant_kicked' && !isMe(body.participant) && groupName
    ? t('chat.name-has-been-removed-from-groupname', { name: nameOf(body.participant), groupName })
    : eventText(body)
}
