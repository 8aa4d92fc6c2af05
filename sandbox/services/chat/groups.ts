// Groups: who is in them, and what they are called. Any member may add people; the rest is the administrator's.
import { randomUUID } from 'node:crypto'
import type { ChatServerEvents } from '#ui/chat/chatEvents.wire.ts'
import { record } from './messages.ts'
import { newChat, newMember, type Group } from './model.ts'
import {
  activeReadersOf,
  assertActive,
  notAllowed,
  notFound,
  touch,
  type Actor,
  type Visit,
} from './server.ts'
import { activeMembersOf } from './views.ts'

function groupOf(visit: Visit): Group {
  assertActive(visit)
  if (!visit.chat.group) throw notFound('group')
  return visit.chat.group
}

/** The group, for somebody who may administer it. Without an administrator, every member may. */
function administered(visit: Visit): Group {
  const group = groupOf(visit)
  if (group.admin && group.admin !== visit.userId) throw notAllowed()
  return group
}

function announce<Name extends keyof ChatServerEvents>(
  { server, chat }: Visit,
  event: Name,
  fields: ChatServerEvents[Name],
): void {
  for (const { userId } of activeReadersOf(chat)) server.tell(userId, event, fields)
}

export function createGroup(
  actor: Actor,
  name: string,
  others: string[],
  isShared: boolean,
  id: string = randomUUID(),
): Visit {
  const { server, userId: admin } = actor
  if (!others.every((userId) => server.knows(userId))) throw notFound('user')
  const chat = newChat(id, 0n)
  chat.group = { name, admin, isShared, icon: '', membersChanged: server.tick() }
  const member = newMember()
  chat.members.set(admin, member)
  for (const userId of others) if (userId !== admin) chat.members.set(userId, newMember())
  server.data.chats.set(id, chat)
  const visit = { ...actor, chat, member }
  const head = record(visit, { event: 'group_created', admin, name })
  const kind = { participant_count: chat.members.size, group_type: isShared ? 'shared' : 'standard' }
  announce(visit, 'chat_event_group_created', { ...head, name, admin, ...kind })
  return visit
}

export function addParticipants(visit: Visit, userIds: string[]): void {
  const { server, chat, userId: from } = visit
  const group = groupOf(visit)
  if (!userIds.every((userId) => server.knows(userId))) throw notFound('user')
  const before = activeMembersOf(chat)
  const participants = [...new Set(userIds)].filter((userId) => !before.includes(userId))
  if (participants.length === 0) return
  const joined = record(visit, { event: 'participants_joined', from, participants }, before)
  announce(visit, 'chat_event_participants_joined', { ...joined, from, participants })

  const added = record(visit, { event: 'added', from, name: group.name }, participants)
  group.membersChanged = added.timestamp
  for (const userId of participants) {
    chat.members.set(userId, newMember({ joined: added.timestamp, reset: added.timestamp }))
    server.tell(userId, 'chat_event_added', { ...added, from, name: group.name })
  }
}

function part(
  visit: Visit,
  group: Group,
  participant: string,
  kind: 'participant_left' | 'participant_kicked',
): void {
  const member = visit.chat.members.get(participant)
  if (!member || member.left) throw notFound('member')
  const head = record(visit, { event: kind, participant })
  announce(visit, `chat_event_${kind}`, { ...head, participant })
  group.membersChanged = head.timestamp
  member.left = { time: head.timestamp, group: { ...group } }
  if (group.admin === participant) setAdmin(visit, group, '')
}

export const leave = (visit: Visit): void => part(visit, groupOf(visit), visit.userId, 'participant_left')

export const kick = (visit: Visit, participant: string): void =>
  part(visit, administered(visit), participant, 'participant_kicked')

function setAdmin(visit: Visit, group: Group, admin: string): void {
  group.admin = admin
  announce(visit, 'chat_event_admin_assigned', { ...touch(visit), admin })
}

export function assignAdmin(visit: Visit, admin: string): void {
  const group = administered(visit)
  if (!activeMembersOf(visit.chat).includes(admin)) throw notFound('member')
  setAdmin(visit, group, admin)
}

export function renameGroup(visit: Visit, name: string): void {
  administered(visit).name = name
  announce(visit, 'chat_event_group_renamed', { ...record(visit, { event: 'group_renamed', name }), name })
}

export function setIcon(visit: Visit, icon: string): void {
  const { name } = Object.assign(administered(visit), { icon })
  announce(visit, 'chat_event_group_icon_updated', {
    ...record(visit, { event: 'group_icon_updated', name }),
    name,
    body: icon,
  })
}

export function share(visit: Visit): void {
  const group = administered(visit)
  if (group.isShared) return
  group.isShared = true
  // The threads count as changed, since some members see them for the first time.
  touch(visit, ...visit.chat.threads.values())
  announce(visit, 'chat_event_group_transformed', record(visit, { event: 'group_transformed' }))
}
