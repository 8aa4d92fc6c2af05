// What it costs to take the client proxy's event frames: the page's own dispatcher with receivers that do nothing,
// against bare parsing of the same texts.
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { runnerImport } from 'vite'
import { ratio, type Figure } from '#bench/figure.ts'

interface Dispatcher {
  dispatch: (text: string) => void
  /** How often a receiver was called. */
  taken: () => number
}

const FRAMES = 20_000
const ROUNDS = 15

const time = BigInt(Date.now()) * 1_000_000n
const head = { type: 'event', session_id: 'larkfield-101-larkfield-102' }

/** A busy morning: mostly chat, some calls, some text messages. */
const kinds = [
  { ...head, event: 'chat_event_typing', from: 'larkfield-102' },
  {
    ...head,
    event: 'chat_event_msg',
    msg_id: '0197c2a5-8f3e-7a51-9c1b-2f6f5f0c6a10',
    from: 'larkfield-102',
    msg_type: 'text',
    body: 'The new anemometers arrive on Thursday. Can you have a look at the calibration sheet before lunch?',
    timestamp: 0,
  },
  { ...head, event: 'chat_event_delivered', msg_id: '0197c2a5-8f3e-7a51-9c1b-2f6f5f0c6a10' },
  {
    ...head,
    event: 'chat_event_seen',
    msg_id: '0197c2a5-8f3e-7a51-9c1b-2f6f5f0c6a10',
    from: 'larkfield-102',
  },
  {
    type: 'event',
    event: 'event_call_updated',
    uid: '1788262.31',
    cdr_uid: '1788262.30',
    number: '101',
    state: 3,
    ctype: 0,
    connectedNum: '102',
    connectedName: 'Tomasz Wiśniewski',
    incoming: 1,
    time: 1_788_262_000,
  },
  { type: 'event', event: 'event_conf_talking', uid: 'c1', member: 'm1', talking: true },
  { type: 'event', event: 'sms_event_messages_seen', session_id: '+46701740601' },
]

const texts = Array.from({ length: FRAMES }, (_, index) =>
  JSON.stringify(kinds[index % kinds.length]).replace('"timestamp":0', `"timestamp":${time + BigInt(index)}`),
)

function timeOf(take: (text: string) => void): Promise<number> {
  const started = performance.now()
  for (const text of texts) take(text)
  return Promise.resolve(performance.now() - started)
}

/** How often one round calls a receiver. Every frame of every kind must reach one. */
function countCalls({ dispatch, taken }: Dispatcher): number {
  const start = taken()
  for (const [index, text] of texts.entries()) {
    const before = taken()
    dispatch(text)
    assert.ok(taken() > before, `${kinds[index % kinds.length]?.event} has reached no receiver`)
  }
  return taken() - start
}

export default async function measure(): Promise<Figure[]> {
  const file = join(import.meta.dirname, '../ui/session/testing/dispatching.ts')
  const { module } = await runnerImport<Dispatcher>(file, { mode: 'production' })
  // The first rounds only warm up the code on both sides.
  for (let round = 0; round < 5; round++) await timeOf(module.dispatch)
  const callsInRound = countCalls(module)
  const before = module.taken()
  const value = await ratio(
    ROUNDS,
    () => timeOf(module.dispatch),
    () => timeOf((text) => void JSON.parse(text)),
  )
  assert.equal(module.taken() - before, ROUNDS * callsInRound, 'Frames were lost while they were timed')
  return [{ name: 'event frames to their receivers', value, atMost: 3 }]
}
