// What a card offers in each state of its call, and the order of the cards.
import '#ui/testing/page.ts'
import { expect, test } from 'vitest'
import { buttonsOf, stateOf, toCard, type CallCard } from '#ui/calls/stack/callCard.ts'
import { useCallToastStack } from '#ui/calls/stack/useCallToastStack.ts'
import { CallState } from '#ui/session/calls.wire.ts'

const { RINGING, DIALING, CONNECTED, WRAP_UP } = CallState
const options = (set: Partial<CallCard['softphone_options']>) => ({
  softphone_options: { softphone: true, onHold: false, micMuted: false, ...set },
})
const card = (state: number, more: Partial<CallCard> = {}): CallCard => ({
  ...toCard({
    call: {
      uid: 'a',
      connectedNum: '102',
      connectedName: 'Tomasz',
      state,
      ctype: 1,
      isConferenceCall: false,
    },
    confid: null,
    sip_session: null,
    supervisedTransfer: false,
    supervisedTransferTarget: null,
    supervisedTransferName: null,
    transferButtonsDisabled: false,
    whyToWait: '',
    isUnheard: false,
    ...options({}),
  }),
  ...more,
})

test.each([
  ['ringing', 'answer hangup', card(RINGING)],
  ['ringing', '(answer) hangup', card(RINGING, { whyToWait: 'Another call' })],
  ['connecting', 'hangup', card(RINGING, { isConnecting: true })],
  ['oncall', '(hold) (mute) hangup', card(DIALING)],
  ['oncall', '(hold) (mute) hangup', card(CONNECTED, options({ softphone: false }))],
  ['muted', 'hold mute hangup', card(CONNECTED, { isUnheard: true })],
  ['held', 'resume unmute hangup', card(CONNECTED, options({ onHold: true, micMuted: true }))],
  [
    'held',
    '(resume) mute hangup',
    card(CONNECTED, { ...options({ onHold: true }), whyToWait: 'Another call' }),
  ],
  [
    'oncall',
    'cancel-transfer (complete-transfer) (hold)',
    card(CONNECTED, { supervisedTransfer: true, transferButtonsDisabled: true }),
  ],
  [undefined, '', card(WRAP_UP)],
])('a card that shows %s offers "%s"', (kind, buttons, shown) => {
  const offered = buttonsOf(shown).map(({ action, disabled }) => (disabled ? `(${action})` : action))
  expect([stateOf(shown)?.kind, offered.join(' ')]).toEqual([kind, buttons])
})

test('held calls come last; the call that is opened leaves, and the one before it comes back', () => {
  const cards = ['A', 'b', 'C', 'd'].map((key) => card(CONNECTED, { key, ...options({ onHold: key < 'a' }) }))
  const stack = useCallToastStack(() => cards)
  const order = () => stack.shownSessions.value.map(({ key }) => key).join('')
  expect(order()).toBe('bdAC')
  for (const opened of cards.slice(0, 2)) stack.hideOnly(opened)
  expect(order()).toBe('dAC')
})
