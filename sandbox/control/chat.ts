// How tests set the chat server up, write as somebody who isn't signed in, and see what the server has.
import { randomUUID } from 'node:crypto'
import { ChatField, type MessageRecord, type ServerSession, type ServerThread } from '#ui/chat/chat.wire.ts'
import { domain } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { madeChats, type HistorySize } from '#sandbox/services/chat/demo/madeChats.ts'
import { createGroup } from '#sandbox/services/chat/groups.ts'
import { send } from '#sandbox/services/chat/messages.ts'
import { noChats } from '#sandbox/services/chat/model.ts'
import { commands } from '#sandbox/services/chat/requests.ts'
import { enter, type Actor } from '#sandbox/services/chat/server.ts'
import { createSession, directChatId, sessionsOf } from '#sandbox/services/chat/sessions.ts'
import { chatDataOf, chatServerOf, chatSettingsOf } from '#sandbox/services/chat/state.ts'
import { postsOf, threadsOf, toMessage, toSession, toThread } from '#sandbox/services/chat/views.ts'

export interface SessionOnServer extends Omit<ServerSession, 'threads'> {
  messages: MessageRecord[]
  threads: (ServerThread & { messages: MessageRecord[] })[]
}

/** People are named by their mailbox: "nora". */
export class ChatControl {
  readonly #pbx: Pbx

  constructor(pbx: Pbx) {
    this.#pbx = pbx
  }

  /** Before anybody signs in: no chats, or Nora's groups of that size, in place of the demo's. */
  startWith(history: 'nothing' | HistorySize): void {
    const data = history === 'nothing' ? noChats() : madeChats(history)
    Object.assign(
      chatDataOf(this.#pbx, () => data),
      data,
    )
  }

  /** The id of the chat of two, which is made if there is none. */
  between(mailbox: string, other: string): string {
    const actor = this.#actor(mailbox)
    const { userId } = this.#actor(other)
    const id = directChatId(actor.userId, userId)
    if (!actor.server.data.chats.get(id)?.members.get(actor.userId)?.isListed) createSession(actor, userId)
    return id
  }

  /** Makes a group, and gives its id. */
  group(mailbox: string, name: string, ...others: string[]): string {
    const userIds = others.map((other) => this.#actor(other).userId)
    return createGroup(this.#actor(mailbox), name, userIds, false).chat.id
  }

  /** Writes a text, and gives its id. */
  say(
    mailbox: string,
    sessionId: string,
    content: string,
    more: { threadId?: string; mentions?: string[] } = {},
  ): string {
    const mentions = more.mentions?.map((mentioned) => this.#actor(mentioned).userId)
    const draft = { id: randomUUID(), type: mentions ? 'mention' : 'text', content, mentions }
    return send(enter(this.#actor(mailbox), sessionId), draft, more.threadId).id
  }

  /** Any other request that is answered by events, with the fields that it has on the wire. */
  act(mailbox: string, action: keyof typeof commands, fields: object): void {
    commands[action](this.#actor(mailbox), fields)
  }

  /** All sessions that the server has for somebody. */
  sessionsOf(mailbox: string): SessionOnServer[] {
    return sessionsOf(this.#actor(mailbox))
      .filter(({ member }) => member.isListed)
      .map((reader) => ({
        ...toSession(reader),
        messages: postsOf(reader).map((post) => toMessage(reader, post)),
        threads: threadsOf(reader).map((thread) => ({
          ...toThread(reader, thread),
          messages: postsOf(reader, thread).map((post) => toMessage(reader, post, thread)),
        })),
      }))
  }

  /** The client proxy loses the chat server, or has it again. */
  setConnected(connected: boolean): void {
    chatSettingsOf(this.#pbx).isDown = !connected
    const event = {
      type: 'event',
      event: 'chat_event_connection_state',
      [ChatField.CONNECTED]: connected,
    } as const
    this.#pbx.clients.tell(event)
  }

  /** Uploads and downloads move no faster from now on; 0 lifts the limit. */
  slowFiles(bytesPerSecond: number): void {
    chatSettingsOf(this.#pbx).bytesPerSecond = bytesPerSecond
  }

  /** From now on this happens after a synchronisation's file was written, and before its time is taken. */
  whileFiling(happen: () => unknown): void {
    chatSettingsOf(this.#pbx).whileFiling = happen
  }

  /** The file service loses the files of that name. */
  deleteFile(name: string): void {
    for (const file of chatDataOf(this.#pbx).files.values()) if (file.record.name === name) delete file.source
  }

  #actor(mailbox: string): Actor {
    const person = this.#pbx.company.everybody.find(({ email }) => email === `${mailbox}@${domain}`)
    if (!person) throw new Error(`There is nobody called "${mailbox}"`)
    return { server: chatServerOf(this.#pbx), userId: person.userId }
  }
}
