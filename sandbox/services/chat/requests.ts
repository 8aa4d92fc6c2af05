// The chat server's requests: what each must hold, and which operation answers it.
import { z } from 'zod'
import {
  ChatActions,
  ChatField,
  ReactionStatus,
  ThreadActions,
  type ChatReplies,
  type ChatRequests,
} from '#ui/chat/chat.wire.ts'
import * as groups from './groups.ts'
import { modifiedMessages, modifiedThreads, page } from './history.ts'
import * as messages from './messages.ts'
import { markDelivered, markSeen, messageInfo } from './receipts.ts'
import { enter, findThread, locate, type Actor, type Visit } from './server.ts'
import * as sessions from './sessions.ts'
import * as threads from './threads.ts'
import { activeMembersOf, threadsOf, toMessage, toSession, toThread } from './views.ts'

type Action = Exclude<keyof ChatRequests, typeof ChatActions.SYNC>
type Handler<Reply> = (actor: Actor, request: object) => Reply

const id = z.string().min(1).max(100)
const ids = z.array(id).max(10_000)
const name = z.string().trim().min(1).max(200)
const time = z.coerce.bigint()
const since = z.object({ modified_since: time })
const bounds = {
  direction: z.enum(['up', 'down']),
  count: z.number().int().positive().optional(),
  last_msg_id: id.optional(),
  limit_msg_id: id.optional(),
}
const content = {
  msg_id: id,
  msg_type: z.enum(['text', 'file', 'voice', 'mention']),
  body: z.string().min(1).max(100_000),
  reply_msg_id: id.optional(),
  payload: z.unknown().optional(),
}
const mentions = z.object({ user_ids: ids })

/** A request about one of the user's sessions. */
function inSession<Shape extends z.ZodRawShape, Reply>(
  shape: Shape,
  answer: (visit: Visit, fields: z.infer<z.ZodObject<Shape>>) => Reply,
): Handler<Reply> {
  const [session, fields] = [z.object({ session_id: id }), z.object(shape)]
  return (actor, request) => answer(enter(actor, session.parse(request).session_id), fields.parse(request))
}

const draftOf = (fields: z.infer<z.ZodObject<typeof content>>): messages.Draft => ({
  id: fields.msg_id,
  type: fields.msg_type,
  content: fields.body,
  replyTo: fields.reply_msg_id,
  mentions: mentions.safeParse(fields.payload).data?.user_ids,
})

const send = inSession({ ...content, thread_id: id.optional() }, (visit, fields) => {
  const { thread_id } = fields
  visit.server.written(visit, messages.send(visit, draftOf(fields), thread_id), thread_id)
})
const edit = inSession(content, (visit, fields) => messages.edit(visit, draftOf(fields)))

/** The requests that are answered by a reply. */
export const questions: { [Name in Action & keyof ChatReplies]: Handler<ChatReplies[Name]> } = {
  [ChatActions.MODIFIED_MESSAGES]: (actor, request) => ({
    messages: modifiedMessages(actor, since.parse(request).modified_since),
  }),
  [ThreadActions.FETCH_MODIFIED]: (actor, request) =>
    modifiedThreads(actor, since.parse(request).modified_since),
  [ChatActions.FETCH_MESSAGES]: inSession(bounds, (visit, fields) => ({ messages: page(visit, fields) })),
  [ThreadActions.FETCH_MESSAGES]: inSession({ ...bounds, thread_id: id }, (visit, fields) => ({
    messages: page(visit, fields, findThread(visit, fields.thread_id)),
  })),
  [ChatActions.FETCH_MESSAGE]: inSession({ msg_id: id }, (visit, { msg_id }) => {
    const place = locate(visit, msg_id)
    return place ? { success: true, message: toMessage(visit, place.post, place.thread) } : { success: false }
  }),
  [ChatActions.FETCH_MESSAGE_INFO]: inSession({ msg_id: id }, (visit, { msg_id }) =>
    messageInfo(visit, msg_id),
  ),
  [ChatActions.FETCH_SESSION]: inSession({}, (visit) => ({
    session: { ...toSession(visit), threads: threadsOf(visit).map((thread) => toThread(visit, thread)) },
  })),
  [ChatActions.FETCH_PARTICIPANTS]: inSession({}, ({ chat, member }) => ({
    participants: member.left ? [] : activeMembersOf(chat).map((user_id) => ({ user_id })),
  })),
}

const newGroup = z.object({ name, participants: ids, group_type: z.enum(['standard', 'shared']) })
const reaction = {
  msg_id: id,
  reaction_type: z.number().int().min(1).max(8),
  reaction_status: z.enum(ReactionStatus),
}

/** The requests that are answered by events. */
export const commands: Record<Exclude<Action, keyof ChatReplies>, Handler<unknown>> = {
  [ChatActions.SEND_MESSAGE]: send,
  [ChatActions.SEND_SUBTYPED_MESSAGE]: send,
  [ThreadActions.SEND_MESSAGE]: send,
  [ThreadActions.SEND_SUBTYPED_MESSAGE]: send,
  [ChatActions.EDIT_MESSAGE]: edit,
  [ThreadActions.EDIT_MESSAGE]: edit,
  [ChatActions.DELIVERED]: inSession({ msg_id: id }, (visit, { msg_id }) => markDelivered(visit, [msg_id])),
  [ChatActions.LIST_DELIVERED]: inSession({ msg_ids: ids }, (visit, { msg_ids }) =>
    markDelivered(visit, msg_ids),
  ),
  [ChatActions.SEEN]: inSession({ msg_id: id, thread_id: id.optional() }, (visit, { msg_id, thread_id }) =>
    markSeen(visit, msg_id, thread_id),
  ),
  [ChatActions.REACT]: inSession(reaction, (visit, { msg_id, reaction_type, reaction_status }) =>
    messages.react(visit, msg_id, reaction_status === ReactionStatus.DELETE ? undefined : reaction_type),
  ),
  [ChatActions.DELETE_MESSAGES]: inSession(
    { msg_ids: ids, [ChatField.FOR_EVERYONE]: z.boolean() },
    (visit, fields) => {
      for (const msgId of fields.msg_ids) messages.remove(visit, msgId, fields[ChatField.FOR_EVERYONE])
    },
  ),
  [ChatActions.PIN_MESSAGE]: inSession({ msg_id: id }, (visit, { msg_id }) => messages.pin(visit, msg_id)),
  [ChatActions.UNPIN_MESSAGE]: inSession({}, (visit) => messages.pin(visit, undefined)),

  [ChatActions.CREATE_SESSION]: (actor, request) =>
    sessions.createSession(actor, z.object({ user_id: id }).parse(request).user_id),
  [ChatActions.DELETE_SESSION]: inSession({}, sessions.deleteSession),
  [ChatActions.PIN_SESSION]: inSession({}, sessions.pinSession),
  [ChatActions.UNPIN_SESSION]: inSession({}, sessions.unpinSession),
  [ChatActions.REORDER_PINNED_SESSION]: inSession({ timestamp: time }, (visit, { timestamp }) =>
    sessions.reorderSession(visit, timestamp),
  ),
  [ChatActions.MARK_UNREAD]: inSession({}, sessions.markUnread),
  [ChatActions.MUTE]: inSession({ muted: z.boolean() }, (visit, { muted }) => sessions.mute(visit, muted)),
  [ChatActions.TYPING]: inSession({}, sessions.type),

  [ChatActions.CREATE_GROUP]: (actor, request) => {
    const group = newGroup.parse(request)
    groups.createGroup(actor, group.name, group.participants, group.group_type === 'shared')
  },
  [ChatActions.ADD_PARTICIPANTS]: inSession({ participants: ids }, (visit, { participants }) =>
    groups.addParticipants(visit, participants),
  ),
  [ChatActions.KICK_PARTICIPANT]: inSession({ participant: id }, (visit, { participant }) =>
    groups.kick(visit, participant),
  ),
  [ChatActions.LEAVE_GROUP]: inSession({}, groups.leave),
  [ChatActions.RENAME_GROUP]: inSession({ name }, (visit, fields) => groups.renameGroup(visit, fields.name)),
  [ChatActions.SET_GROUP_ICON]: inSession({ icon: z.string().max(2000) }, (visit, { icon }) =>
    groups.setIcon(visit, icon),
  ),
  [ChatActions.SHARE_GROUP]: inSession({}, groups.share),
  [ChatActions.ASSIGN_ADMIN]: inSession({ admin: id }, (visit, { admin }) =>
    groups.assignAdmin(visit, admin),
  ),

  [ThreadActions.CREATE]: inSession({ thread_id: id, name }, (visit, fields) =>
    threads.createThread(visit, fields.thread_id, fields.name),
  ),
  [ThreadActions.RENAME]: inSession({ thread_id: id, name }, (visit, fields) =>
    threads.renameThread(visit, fields.thread_id, fields.name),
  ),
  [ThreadActions.MUTE]: inSession({ thread_id: id, muted: z.boolean() }, (visit, fields) =>
    threads.muteThread(visit, fields.thread_id, fields.muted),
  ),
  [ThreadActions.DELETE]: inSession({ thread_id: id }, (visit, { thread_id }) =>
    threads.deleteThread(visit, thread_id),
  ),
}
