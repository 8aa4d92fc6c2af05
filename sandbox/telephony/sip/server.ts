// The PBX's SIP server: registers softphones and takes their calls.
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Line } from '#sandbox/server/line.ts'
import { asksAsProxy, askedOfPhones, sipRegistration } from '#sandbox/accent/sip.ts'
import { tenantCode } from '#sandbox/accent/tenant.ts'
import { settingsOf } from '#sandbox/services/company/configuration.ts'
import { ringLate } from '#sandbox/telephony/callees.ts'
import { placeCall } from '#sandbox/telephony/dialPlan.ts'
import type { SipConnection } from './connection.ts'
import { parameterIn, uriIn, userIn, type SipMessage } from './message.ts'
import { serveSip } from './serving.ts'
import { Softphone } from './softphone.ts'

export function serveSoftphone(pbx: Pbx, line: Line): void {
  const { exchange } = pbx
  const connection = serveSip(pbx, line, {
    take: (request) => take(pbx, connection, request),
    closed: () => exchange.sipConnections.delete(connection),
  })
  exchange.sipConnections.add(connection)
  line.onClose(() => {
    if (connection.person) exchange.showPhone(connection.person)
  })
}

function take(pbx: Pbx, connection: SipConnection, request: SipMessage): void {
  if (request.method === 'REGISTER') register(pbx, connection, request)
  else if (request.method === 'INVITE') takeCall(pbx, connection, request)
  else connection.respond(request, 481)
}

function register(pbx: Pbx, connection: SipConnection, request: SipMessage): void {
  const person = authenticate(pbx, connection, request)
  if (!person) return
  const contact = request.header('Contact')
  const wasBound = connection.binding !== undefined
  const isLeaving = (parameterIn(contact, 'expires') ?? request.header('Expires')) === '0'
  if (contact === '*') for (const other of pbx.exchange.softphonesOf(person)) other.binding = undefined
  else if (isLeaving) connection.binding = undefined
  else connection.binding = { contact: uriIn(contact), deviceId: parameterIn(contact, 'varnokId') ?? '' }

  const { binding } = connection
  connection.respond(request, 200, { headers: binding ? sipRegistration(binding.contact) : [] })
  pbx.exchange.showPhone(person)
  if (!binding || wasBound) return
  for (const method of askedOfPhones()) connection.ask(method, binding.contact)
  for (const { phone } of pbx.exchange.legsOf(person))
    if (phone instanceof Softphone) phone.follow(connection)
  ringLate(pbx.exchange, connection, person)
}

function takeCall(pbx: Pbx, connection: SipConnection, invite: SipMessage): void {
  const isKnown = connection.person && !asksAsProxy(invite.method)
  const person = isKnown ? connection.person : authenticate(pbx, connection, invite)
  if (!person) return
  const location = {
    addressId: invite.header('Emergency-Address-ID'),
    floor: invite.header('Emergency-Floor-Number'),
    room: invite.header('Emergency-Room-Number'),
  }
  Softphone.takeCall(connection, invite, (phone) =>
    placeCall(pbx.exchange, person, phone, userIn(invite.uri), location),
  )
}

/** Gives the person whose phone has sent the request, or refuses it. */
function authenticate(pbx: Pbx, connection: SipConnection, request: SipMessage): Person | undefined {
  const people = settingsOf(pbx).webrtcEnabled ? pbx.company.people : []
  const find = (user: string) => people.find(({ extension }) => `${tenantCode()}${extension}` === user)
  const user = connection.authenticate(request, (name) => find(name)?.secret)
  const person = user === undefined ? undefined : find(user)
  if (!person) return undefined
  connection.person = person
  connection.line.user = person.email
  return person
}
