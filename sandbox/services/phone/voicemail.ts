// Everybody's voice mailbox: its three folders, the messages' audio, and what callers add to it.
import { z } from 'zod'
import type { ProxyRequest } from '#ui/session/cvproxy.wire.ts'
import {
  VoicemailActions,
  type VoicemailFolder,
  type VoicemailReply,
  type VoicemailsReply,
} from '#ui/session/voicemail.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Party } from '#sandbox/company/outsiders.ts'
import { usualMailbox } from '#sandbox/company/usualMailbox.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { Refusal } from '#sandbox/server/refusal.ts'
import { SAMPLE_RATE, toMp3, toWav } from '#sandbox/telephony/media/sound.ts'
import { babble } from '#sandbox/telephony/media/voices.ts'
import type { Answer, Service } from '#sandbox/services/service.ts'

export interface Message {
  from: Party
  /** The message's length in seconds. */
  duration: number
  /** When it was left, in seconds since the epoch. */
  timestamp: number
  /** A damaged one says that it is WAV, and no player can read it. */
  format: 'wav' | 'mp3' | 'damaged'
  /** What was recorded; without it the speech is made up when it is asked for. */
  samples?: Int16Array
}

/**
 * A mailbox has the oldest message of each folder first. A message's place is its file name, so names change when one
 * before it goes.
 */
export type Mailbox = Record<VoicemailFolder, Message[]>

const NO_SUCH_VOICEMAIL = 330

const folderName = z.literal(['urgent', 'new', 'old'])
const fileRequest = z.object({ file_name: z.string(), folder: folderName })
const moveRequest = z.object({ to_folder: folderName })

const fileName = (index: number) => `msg${String(index).padStart(4, '0')}`

function mailboxOf(pbx: Pbx, person: Person): Mailbox {
  const mailboxes = pbx.keep('voicemail', () => new Map<Person, Mailbox>())
  const mailbox = mailboxes.get(person) ?? usualMailbox(person, pbx.company.people)
  mailboxes.set(person, mailbox)
  return mailbox
}

/** Changes a mailbox and sends its new listing to all of its owner's clients. */
export function changeMailbox(pbx: Pbx, person: Person, change: (mailbox: Mailbox) => unknown): void {
  const mailbox = mailboxOf(pbx, person)
  change(mailbox)
  pbx.clients.tell({ action: VoicemailActions.LISTS, ...list(mailbox) }, person)
}

export function voicemail(pbx: Pbx): Service {
  pbx.exchange.on('message', (owner, from, samples) => {
    const duration = Math.round(samples.length / SAMPLE_RATE)
    const timestamp = Math.floor(Date.now() / 1000) - duration
    changeMailbox(pbx, owner, (mailbox) =>
      mailbox.new.push({ from, duration, timestamp, format: 'wav', samples }),
    )
  })

  return {
    requests: {
      [VoicemailActions.LISTS]: (_, { signIn }) => list(mailboxOf(pbx, signIn.person)),
      [VoicemailActions.GET]: async (request, { signIn }): Promise<Answer<VoicemailReply>> => {
        const { message, index } = find(mailboxOf(pbx, signIn.person), request)
        return {
          content: (await fileOf(message)).toString('base64'),
          format: message.format === 'mp3' ? '.mp3' : '.wav',
          file_name: fileName(index),
        }
      },
      [VoicemailActions.MOVE]: (request, { signIn }) => {
        const { to_folder } = moveRequest.parse(request)
        changeMailbox(pbx, signIn.person, (mailbox) => mailbox[to_folder].push(takeOut(mailbox, request)))
        return {}
      },
      [VoicemailActions.DELETE]: (request, { signIn }) => {
        changeMailbox(pbx, signIn.person, (mailbox) => takeOut(mailbox, request))
        return {}
      },
    },
  }
}

function list(mailbox: Mailbox): Answer<VoicemailsReply> {
  const records = (folder: VoicemailFolder) =>
    mailbox[folder].map(({ from: { name, number }, duration, timestamp }, index) => ({
      callerid: name && number ? `${name} <${number}>` : name || number,
      duration,
      file_name: fileName(index),
      timestamp,
    }))
  return { urgent: records('urgent'), new: records('new'), old: records('old') }
}

function find(mailbox: Mailbox, request: ProxyRequest) {
  const { file_name, folder } = fileRequest.parse(request)
  const index = mailbox[folder].findIndex((_, at) => fileName(at) === file_name)
  const message = mailbox[folder][index]
  if (!message) throw new Refusal(NO_SUCH_VOICEMAIL, 'No such voicemail')
  return { message, index, folder }
}

function takeOut(mailbox: Mailbox, request: ProxyRequest): Message {
  const { message, index, folder } = find(mailbox, request)
  mailbox[folder].splice(index, 1)
  return message
}

async function fileOf({ from, duration, format, samples }: Message): Promise<Buffer> {
  if (format === 'damaged') return Buffer.alloc(2000, 'The disk was full. ')
  const speech = samples ?? babble(`${from.number} ${duration}`, duration)
  return format === 'mp3' ? toMp3(speech) : toWav(speech)
}
