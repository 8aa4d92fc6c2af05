// What users change about themselves: phone, numbers, picture, caller ID. Everybody whom it concerns hears of it.
import { z } from 'zod'
import {
  AccountActions,
  AccountEvents,
  type AvatarEvent,
  type CallerIdEvent,
  type ClientRecord,
  type ClientsReply,
  type DndEvent,
  type NudgeEvent,
} from '#ui/session/account.wire.ts'
import { RELOAD_EVENT, type ProxyEvent } from '#ui/session/cvproxy.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Device } from '#sandbox/company/people.ts'
import { drawPortrait, portraitFile } from '#sandbox/company/portraits.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { Refusal } from '#sandbox/server/refusal.ts'
import type { Answer, Service } from '#sandbox/services/service.ts'

const NO_SUCH_EXTENSION = 301

const dndRequest = z.object({ dnd: z.literal([0, 1]) })
const callerIdRequest = z.object({ state: z.literal([0, 1, 2]) })
const numbersRequest = z.object({ mobile_phones: z.array(z.record(z.string(), z.string())).max(20) })
const avatarRequest = z.object({ content: z.base64().max(14_000_000), format: z.string().regex(/^\w{1,5}$/) })
const nudgeRequest = z.object({ extension: z.string() })

function describeClient({ company }: Pbx, person: Person, device: Device): Omit<ClientRecord, 'username'> {
  if (person === company.echo) return { client_type: 'echo', client_name: 'Echo Service' }
  if (device === 'desktop') return { client_type: 'varnok2', client_name: 'Varnok Desktop' }
  if (device === 'web') return { client_type: 'varnok_web', client_name: 'Varnok Web' }
  return {
    client_type: Number(person.extension) % 2 ? 'varnok_ios' : 'varnok_android',
    client_name: 'Varnok Go',
  }
}

export function account(pbx: Pbx): Service {
  const pictures = pbx.keep('avatars', () => new Map<string, Uint8Array<ArrayBuffer>>())

  const clients = (): Answer<ClientsReply> => ({
    clients: pbx.company.everybody.flatMap((person) => {
      const signedIn = pbx.clients.of(person).map(({ signIn }) => signIn.device)
      const devices = signedIn.length > 0 ? signedIn : (person.presence?.devices ?? [])
      return devices.map((device) => ({ username: person.extension, ...describeClient(pbx, person, device) }))
    }),
  })
  const tellClients = () => pbx.clients.tell({ action: AccountActions.CLIENTS, ...clients() })
  const tell = <Event extends ProxyEvent>(event: Omit<Event, 'type'>) =>
    pbx.clients.tell({ type: 'event', ...event } as unknown as Event)

  return {
    requests: {
      [AccountActions.CLIENTS]: clients,
      [AccountActions.SET_DND]: (request, { signIn: { person } }) => {
        person.dnd = dndRequest.parse(request).dnd
        tell<DndEvent>({ event: AccountEvents.DND, extension: person.extension, dnd: person.dnd })
        return {}
      },
      [AccountActions.BLOCK_CALLER_ID]: (request, { signIn: { person } }) => {
        const { state } = callerIdRequest.parse(request)
        person.callerIdBlock = { block: state === 2 ? 1 : 0, next: state === 1 ? 1 : 0 }
        const event: CallerIdEvent = {
          type: 'event',
          event: AccountEvents.CALLER_ID,
          ...person.callerIdBlock,
        }
        pbx.clients.tell(event, person)
        return {}
      },
      [AccountActions.SET_PHONE_NUMBERS]: (request, { signIn }) => {
        signIn.person.mobilePhones = numbersRequest.parse(request).mobile_phones
        pbx.clients.tell({ type: 'event', event: RELOAD_EVENT })
        return {}
      },
      [AccountActions.SET_AVATAR]: (request, { signIn: { person } }) => {
        const { content, format } = avatarRequest.parse(request)
        person.avatar = `${person.extension}-${pictures.size + 1}.${format}`
        pictures.set(person.avatar, Uint8Array.from(Buffer.from(content, 'base64')))
        tell<AvatarEvent>({ event: AccountEvents.AVATAR, from: person.extension, file_name: person.avatar })
        return {}
      },
      [AccountActions.RESET_AVATAR]: (_, { signIn: { person } }) => {
        person.avatar = ''
        tell<AvatarEvent>({ event: AccountEvents.AVATAR, from: person.extension, file_name: '' })
        return {}
      },
      [AccountActions.ASK_FOR_ATTENTION]: (request, { signIn }) => {
        const { extension } = nudgeRequest.parse(request)
        const asked = pbx.company.everybody.find((person) => person.extension === extension)
        if (!asked) throw new Refusal(NO_SUCH_EXTENSION, 'No such extension')
        const event: NudgeEvent = {
          type: 'event',
          event: AccountEvents.ATTENTION_ASKED,
          from: signIn.person.extension,
        }
        pbx.clients.tell(event, asked)
        pbx.approaches.emit('nudged', signIn.person, asked)
        return {}
      },
    },
    web: {
      '/avatars/': ({ url }) => {
        const file = new URL(url).pathname.slice('/avatars/'.length)
        const drawn = pbx.company.everybody.find(({ extension }) => file === portraitFile(extension))
        if (drawn)
          return new Response(drawPortrait(drawn.extension), { headers: { 'Content-Type': 'image/png' } })
        const picture = pictures.get(file)
        return picture ? new Response(picture) : new Response(null, { status: 404 })
      },
    },
    signedIn: tellClients,
    signedOut: tellClients,
  }
}
