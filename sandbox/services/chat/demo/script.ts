// Writes a chat's past with the server's own operations and a clock that can be set, so the demo can't hold what the
// server couldn't have made.
import { randomUUID } from 'node:crypto'
import { userIdOf } from '#sandbox/company/company.ts'
import type { DemoFileName } from '#sandbox/files/demoFiles.ts'
import { createGroup } from '#sandbox/services/chat/groups.ts'
import { react, send, type Draft } from '#sandbox/services/chat/messages.ts'
import type { ChatData } from '#sandbox/services/chat/model.ts'
import { markDelivered, markSeen } from '#sandbox/services/chat/receipts.ts'
import { enter, readersOf, type ChatServer, type Visit } from '#sandbox/services/chat/server.ts'
import { createSession, listForAll } from '#sandbox/services/chat/sessions.ts'
import { postsOf } from '#sandbox/services/chat/views.ts'
import { addDemoFile } from './sharedFiles.ts'
import { smallTalk } from './smallTalk.ts'

const EXTENSIONS = {
  nora: '101',
  tomasz: '102',
  amara: '103',
  maria: '104',
  finn: '105',
  sofia: '106',
  mateus: '107',
  henrik: '207',
  soren: '201',
  priya: '202',
  hanako: '203',
  nguyet: '204',
  ingrid: '205',
  thijs: '206',
  echo: '300',
  ngaio: '301',
  gulsah: '302',
  kwabena: '303',
  roisin: '304',
  agnieszka: '305',
  samuel: '306',
  noor: '307',
}

export type Who = keyof typeof EXTENSIONS
export const everybody = Object.keys(EXTENSIONS) as Who[]
export const idOf = (who: Who): string => userIdOf(EXTENSIONS[who])

/** A day in minutes. */
export const DAY = 24 * 60

const MINUTE_IN_NS = 60_000_000_000n

interface Options extends Pick<Draft, 'replyTo' | 'mentions'> {
  thread?: string
}

/** One chat, written from its oldest message to its newest. */
export class Script {
  readonly #server: ChatServer
  readonly #id: string
  #time = 0n

  /** @param others one person for a chat of two, or a group with its name and id */
  constructor(
    data: ChatData,
    minutesAgo: number,
    first: Who,
    others: Who[],
    group?: { id: string; name: string; isShared?: boolean },
  ) {
    this.#server = {
      data,
      tick: () => ++this.#time,
      knows: () => true,
      written: () => undefined,
      tell: () => undefined,
    }
    this.ago(minutesAgo)
    const actor = { server: this.#server, userId: idOf(first) }
    const { chat } = group
      ? createGroup(actor, group.name, others.map(idOf), group.isShared ?? false, group.id)
      : createSession(actor, idOf(others[0] ?? first))
    listForAll(this.#server, chat)
    this.#id = chat.id
  }

  /** What follows happened that many minutes ago. */
  ago(minutes: number): this {
    const time = this.#server.data.clock - (BigInt(Math.round(minutes * 1000)) * MINUTE_IN_NS) / 1000n
    if (time > this.#time) this.#time = time
    return this
  }

  /** Gives what the server's own operations take, for those that have no shorter way here. */
  as(who: Who): Visit {
    return enter({ server: this.#server, userId: idOf(who) }, this.#id)
  }

  /** Writes a message, and gives its id. */
  say(
    who: Who,
    content: string,
    { thread, ...more }: Options = {},
    type = more.mentions ? 'mention' : 'text',
  ): string {
    return send(this.as(who), { id: randomUUID(), type, content, ...more }, thread).id
  }

  share(who: Who, file: DemoFileName, options?: Options): string {
    return this.say(
      who,
      JSON.stringify(addDemoFile(this.#server.data, file)),
      options,
      file === 'voice' ? 'voice' : 'file',
    )
  }

  /** Writes lines that follow each other a minute or two apart. */
  talk(minutesAgo: number, ...lines: [Who, string][]): this {
    for (const [at, [who, text]] of lines.entries()) this.ago(minutesAgo - at * 1.5).say(who, text)
    return this
  }

  /** Writes small talk from one time to another, in bursts. */
  chatter(speakers: Who[], count: number, from: number, to: number, options?: Options): this {
    const BURST = 6
    for (let at = 0; at < count; at++) {
      this.ago(from - ((from - to) * (at - (at % BURST))) / count - (at % BURST) / 2)
      this.say(
        speakers[(at + Math.floor(at / 5)) % speakers.length] ?? 'nora',
        smallTalk(at + count),
        options,
      )
    }
    return this
  }

  react(id: string, reactions: Partial<Record<Who, number>>): this {
    for (const [who, type] of Object.entries(reactions)) react(this.as(who as Who), id, type)
    return this
  }

  /** Everybody reads all that was written so far, in the threads too. */
  read({ but }: { but?: Who } = {}): this {
    return this.#forAll((visit, id, thread) => {
      if (!but || visit.userId !== idOf(but)) markSeen(visit, id, thread)
    })
  }

  /** All that was written so far reaches everybody. */
  delivered(): this {
    return this.#forAll((visit, id) => markDelivered(visit, [id]))
  }

  #forAll(mark: (visit: Visit, newestId: string, threadId?: string) => void): this {
    const chat = this.#server.data.chats.get(this.#id)
    for (const reader of chat ? readersOf(chat) : [])
      for (const thread of [undefined, ...reader.chat.threads.values()]) {
        const newest = postsOf(reader, thread).at(-1)
        if (newest) mark({ ...reader, server: this.#server }, newest.id, thread?.root.id)
      }
    return this
  }
}
