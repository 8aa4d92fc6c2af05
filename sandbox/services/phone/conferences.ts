// What clients ask about conferences: the rooms, to start or join one, to bring people in, to mute or remove them.
import { z } from 'zod'
import {
  CallAction,
  CallField,
  CallList,
  type ConferencesReply,
  type RoomsReply,
} from '#ui/session/calls.wire.ts'
import type { ProxyRequest } from '#ui/session/cvproxy.wire.ts'
import type { SignedInClient } from '#sandbox/client.ts'
import { rooms } from '#sandbox/company/numberPlan.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { Refusal } from '#sandbox/server/refusal.ts'
import {
  Conference,
  findConference,
  nextInstantConference,
  startInstantConference,
} from '#sandbox/telephony/conference.ts'
import type { Leg } from '#sandbox/telephony/legs/leg.ts'
import { Cause } from '#sandbox/telephony/legs/phone.ts'
import { callBack, hasPhone } from '#sandbox/telephony/ownPhones.ts'
import type { Answer, Service } from '#sandbox/services/service.ts'
import {
  CallError,
  dialledNumber,
  findOwnCall,
  otherPartyOf,
  PHONE_NOT_REGISTERED,
  reportFailure,
} from './calls.ts'

const NO_SUCH_CONFERENCE = 320

const addRequest = z.object({ numbers: z.array(dialledNumber).max(50) })
const startRequest = addRequest.extend({
  device: z.number(),
  device_id: z.string(),
  number: z.string().optional(),
  'dynamic-meetme': z.literal(1).optional(),
  'join-dynamic-meetme-id': z.string().optional(),
})
const memberRequest = z.object({ [CallField.CONFERENCE]: z.string(), call_id: z.string() })
const muteRequest = z.object({ [CallField.MUTED]: z.boolean() })
const jobRequest = z.object({ id: z.string() })

export function conferences(pbx: Pbx): Service {
  const { exchange } = pbx
  const running = () => [...exchange.conferences.values()]

  const callIn = (conference: Conference, request: ProxyRequest, { signIn }: SignedInClient) => {
    const { action } = request
    for (const number of new Set(addRequest.parse(request).numbers))
      conference.callIn(number, (progress) => pbx.clients.tell({ action, ...progress }, signIn.person))
  }

  /** Makes a conference of a call of two. */
  const widen = (leg: Leg, { signIn }: SignedInClient) => {
    const other = otherPartyOf(leg)
    const conference = startInstantConference(exchange, signIn.person)
    conference.absorb(leg)
    conference.absorb(other)
    return conference
  }

  /** The conferences that somebody is in, and so may change. */
  const ownConferences = ({ signIn }: SignedInClient) =>
    running().filter(({ members }) => [...members.keys()].some(({ person }) => person === signIn.person))

  const findMember = (request: ProxyRequest, client: SignedInClient) => {
    const { [CallField.CONFERENCE]: conf_id, call_id } = memberRequest.parse(request)
    const conference = ownConferences(client).find(({ uid }) => uid === conf_id)
    const leg = exchange.legs.get(call_id)
    if (!leg || !conference?.members.has(leg)) throw new Refusal(NO_SUCH_CONFERENCE, 'No such member')
    return { conference, leg }
  }

  const start = (request: ProxyRequest, client: SignedInClient): undefined => {
    const { person } = client.signIn
    const wish = startRequest.parse(request)
    const fail = (text: string) => reportFailure(client, request, person.extension, text)
    const choice = { device: wish.device, deviceId: wish.device_id }
    if (!hasPhone(exchange, person, choice)) {
      fail(PHONE_NOT_REGISTERED)
      return
    }

    const joinedUid = wish['join-dynamic-meetme-id']
    const known = joinedUid
      ? running().find(({ uid }) => uid === joinedUid)
      : [...rooms, ...running()].find(({ number }) => number === wish.number)
    if (!known && (joinedUid || !wish['dynamic-meetme'])) {
      fail('There is no such conference.')
      return
    }

    const target = known ?? nextInstantConference(exchange, person)
    const leg = callBack(exchange, person, choice, target, () => {
      const conference =
        (known && findConference(exchange, known.number)) ?? startInstantConference(exchange, person)
      conference.join(leg)
      callIn(conference, request, client)
    })
    leg.once('ended', (cause) => !leg.isConnected && cause !== Cause.HUNG_UP && fail(cause.text))
  }

  return {
    requests: {
      cmd_meetme_list: (): Answer<RoomsReply> => ({
        conferences: rooms.map(
          (room) => exchange.conferences.get(room.number)?.record ?? { ...room, dynamic_conf: 0 },
        ),
      }),
      [CallList.CONFERENCES]: (): Answer<ConferencesReply> => ({
        conferences: running().map(({ record }) => record),
      }),
      start_conf: start,
      add_into_call: (request, client) => {
        addRequest.parse(request)
        const leg = findOwnCall(pbx, request, client)
        if (!leg.isConnected) throw new Refusal(CallError.NOT_NOW, 'The call is not connected')
        callIn(leg.place instanceof Conference ? leg.place : widen(leg, client), request, client)
        return undefined
      },
      [CallAction.MUTE_MEMBER]: (request, client) => {
        const { conference, leg } = findMember(request, client)
        conference.mute(leg, muteRequest.parse(request)[CallField.MUTED])
        return {}
      },
      [CallAction.KICK_MEMBER]: (request, client) => {
        findMember(request, client).leg.end()
        return {}
      },
      [CallAction.CANCEL_JOB]: (request, client) => {
        const { id } = jobRequest.parse(request)
        for (const { jobs } of ownConferences(client)) jobs.get(id)?.()
        return {}
      },
    },
  }
}
