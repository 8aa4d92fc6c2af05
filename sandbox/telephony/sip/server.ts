// The SIP server: registers softphones, takes their calls, and hands every other message to the call it belongs to.
import type { Person } from '../../company/company.ts'
import type { Pbx } from '../../pbx.ts'
import type { Line } from '../../server/line.ts'
import { settingsOf } from '../../services/configuration.ts'
import { ringLate } from '../callees.ts'
import { placeCall } from '../dialPlan.ts'
import { loadWebRtc } from '../media/audioLink.ts'
import { SipConnection } from './connection.ts'
import { challenge, isAuthorised } from './digest.ts'
import { parameterIn, SipMessage, uriIn, userIn } from './message.ts'
import { Softphone } from './softphone.ts'

const REGISTRATION_SECONDS = 600

export function serveSoftphone(pbx: Pbx, line: Line): void {
  const { exchange } = pbx
  const connection = new SipConnection(line)
  exchange.sipConnections.add(connection)
  // So that the first call doesn't wait for it.
  void loadWebRtc()

  line.onText((text) => {
    const message = new SipMessage(text)
    // Two line ends ask whether the connection is alive.
    if (text === '\r\n\r\n') line.send('\r\n', 'keep-alive')
    else if (message.isComplete) take(pbx, connection, message)
    else pbx.log('A softphone sent a frame that is no SIP message')
  })
  line.onClose(() => {
    exchange.sipConnections.delete(connection)
    for (const call of connection.calls.values()) call.loseConnection()
    if (connection.person) exchange.showPhone(connection.person)
  })
}

function take(pbx: Pbx, connection: SipConnection, message: SipMessage): void {
  const call = connection.calls.get(message.callId)
  if (call) call.take(message)
  else if (message.status || message.method === 'ACK') return
  else if (message.method === 'REGISTER') register(pbx, connection, message)
  else if (message.method === 'OPTIONS') connection.respond(message, 200)
  else if (message.method === 'INVITE' && !message.header('To').includes(';tag='))
    takeCall(pbx, connection, message)
  else connection.respond(message, 481)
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

  const bound = connection.binding && `<${connection.binding.contact}>;expires=${REGISTRATION_SECONDS}`
  connection.respond(request, 200, { headers: bound ? [['Contact', bound]] : [] })
  pbx.exchange.showPhone(person)
  if (bound && !wasBound) ringLate(pbx.exchange, connection, person)
}

function takeCall(pbx: Pbx, connection: SipConnection, invite: SipMessage): void {
  const person = connection.person ?? authenticate(pbx, connection, invite)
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

/** Answers the request itself unless it gives the person. */
function authenticate(pbx: Pbx, connection: SipConnection, request: SipMessage): Person | undefined {
  const { nonce } = connection
  if (!request.header('Authorization')) {
    connection.respond(request, 401, { headers: [['WWW-Authenticate', challenge(nonce)]] })
    return undefined
  }
  const user = userIn(request.header('From'))
  const person = pbx.company.people.find(({ extension }) => extension === user)
  if (!person || !isAuthorised(request, nonce, user, person.secret) || !settingsOf(pbx).webrtcEnabled) {
    connection.respond(request, 403)
    return undefined
  }
  connection.person = person
  connection.line.user = person.email
  return person
}
