// Whether the user's screen and the exchange say the same about the user's calls, and whether each call's buttons lead out of it.
import { Conference } from '#sandbox/telephony/conference.ts'
import type { Leg } from '#sandbox/telephony/legs/leg.ts'
import { serializeCallSession } from '#ui/calls/engine/callmanager/callCopies.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { isParticipant } from '#ui/calls/engine/records/conference.ts'
import { mustWait } from '#ui/calls/engine/softphone/settingUp.ts'
import { isOnThePhone } from '#ui/calls/engine/softphone/soundOwner.ts'
import { buttonsOf, toCard } from '#ui/calls/stack/callCard.ts'
import { browser } from '#ui/calls/testing/browserParts.ts'
import type { Desk } from '#ui/calls/testing/desk.ts'
import { CallState } from '#ui/session/calls.wire.ts'
import { store } from '#ui/state/store.ts'

const stateNames = Object.fromEntries(Object.entries(CallState).map(([name, state]) => [state, name]))

/** What is wrong, in words; nothing where all is well. To be called when nothing is on its way. */
export async function disagreements(desk: Desk): Promise<string[]> {
  const found: string[] = []
  const expect = (what: string, actual: unknown, expected: unknown) => {
    const [is, shouldBe] = [actual, expected].map((value) => JSON.stringify(value))
    if (is !== shouldBe) found.push(`${what}: ${is}, expected ${shouldBe}`)
  }
  const { legs } = desk
  /** With whom the user would say that the call is. */
  const partyOf = (leg: Leg) => consultationOf(desk, leg)?.waiting.party.number ?? leg.record.connectedNum
  const live = desk.calls.filter(({ wrapup }) => !wrapup)
  expect('the calls', live.map(({ call }) => call.uid).sort(), legs.map(({ uid }) => uid).sort())
  if (found.length > 0) return found

  expect('calls that are heard on the softphone', legs.filter(isHeard).length > 1, false)
  for (const leg of legs) {
    const session = live.find(({ call }) => call.uid === leg.uid)
    if (!session) continue
    const name = `the call with ${partyOf(leg) || 'anonymous'}`
    const isMoving = leg.isConnected && leg.ringing.some(({ sipCallId }) => sipCallId)
    expect(
      `the state of ${name}`,
      stateNames[session.call.state ?? 0],
      isMoving ? 'RINGING' : stateNames[leg.record.state],
    )
    if (!session.isQueueCall) expect(`the party of ${name}`, session.call.connectedNum, partyOf(leg))
    if (leg.isConnected && !isMoving) {
      const { softphone, onHold } = session.softphone_options
      const isOnSoftphone = leg.phone?.sipCallId !== undefined
      expect(`whether ${name} is on the softphone`, softphone, isOnSoftphone)
      expect(`whether ${name} is on hold`, onHold, isOnSoftphone && leg.phone?.isHolding)
    }
    const missing = await missingButtons(desk, session, leg)
    expect(`what misses on the screen of ${name}`, missing, [])
    const card = toCard(serializeCallSession(session))
    const actions = buttonsOf(card).flatMap(({ action, disabled }) => (disabled ? [] : action))
    expect(
      `whether the card of ${name} leads out of it`,
      actions.includes('hangup') || actions.includes('cancel-transfer'),
      true,
    )
  }
  for (const session of desk.calls.filter(({ wrapup }) => wrapup)) {
    await desk.look(session)
    await desk.press('Solved')
    const canEnd = desk.buttons.some((label) => ['Save and close', 'Close'].includes(label))
    expect(`whether the wrap-up with ${session.number} can be handed in`, canEnd, true)
  }
  for (const { callId, queueCaller, talk_time } of desk.handedIn) {
    const talk = desk.talks.get(callId)
    if (!talk) continue
    const [hours = 0, minutes = 0, seconds = 0] = talk_time.split(':').map(Number)
    const difference = hours * 3600 + minutes * 60 + seconds - talk.seconds
    expect('who is handed in as the customer', queueCaller, talk.customer)
    expect(`whether ${talk_time} is the time talked with ${talk.customer}`, Math.abs(difference) <= 2, true)
  }
  for (const [id, subject] of desk.subjects) {
    // What was lost with the link waits in its field.
    const draft = desk.calls.find(({ call }) => call.cdr_uid === id)?.subjectDraft
    expect(`the subject of the call ${id}`, draft ?? desk.control.calls.subjectOf(id), subject)
  }
  expectConferences(desk, expect)
  if (desk.calls.length === 0) expectRest(expect)
  return found
}

const isHeard = ({ phone, isConnected }: Leg) =>
  isConnected && phone?.sipCallId !== undefined && !phone.isHolding

const consultationOf = ({ forgotten }: Desk, { consultation }: Leg) =>
  forgotten.has(consultation) ? undefined : consultation

async function missingButtons(desk: Desk, session: CallSession, leg: Leg): Promise<string[]> {
  await desk.look(session)
  const { buttons } = desk
  const isReached = leg.opposite !== undefined || leg.place instanceof Conference
  let needed = ['Hang up']
  if (session.ringing) needed = session.sip_session && !mustWait() ? ['Answer', 'Reject'] : ['Reject']
  else if (consultationOf(desk, leg))
    needed = isReached ? ['Cancel transfer', 'Complete transfer'] : ['Cancel transfer']
  return needed.filter((label) => !buttons.includes(label))
}

type Expect = (what: string, actual: unknown, expected: unknown) => void

function expectConferences({ exchange }: Desk, expect: Expect): void {
  const running = store.state.conferencing.conferences.filter(({ uid }) => uid)
  const inOrder = (uids: (string | null)[]) => uids.map(String).sort()
  expect(
    'the running conferences',
    running.map(({ number }) => number).sort(),
    [...exchange.conferences.keys()].sort(),
  )
  for (const { number, members } of exchange.conferences.values()) {
    const shown =
      running.find((conference) => conference.number === number)?.participants.filter(isParticipant) ?? []
    expect(
      `the members of ${number}`,
      inOrder(shown.filter(({ isActive }) => isActive).map(({ uid }) => uid)),
      inOrder([...members.keys()].map(({ uid }) => uid)),
    )
  }
}

/** After the last call nothing is left of any. */
function expectRest(expect: Expect): void {
  const { callmanager, conversationsList } = store.state
  expect('the call in view', callmanager.activeCallContactData?.callId ?? '', '')
  expect(
    'conversations with a call',
    conversationsList.conversations.filter(({ call_session }) => call_session).length,
    0,
  )
  expect('whether the user counts as on the phone', isOnThePhone(), false)
  expect('what sounds', browser.sounds, [])
}
