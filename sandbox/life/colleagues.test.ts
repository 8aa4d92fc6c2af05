import { expect, onTestFinished, test, vi } from 'vitest'
import { ChatActions } from '#ui/chat/chat.wire.ts'
import { smsLines } from '#sandbox/company/people.ts'
import { findPerson } from '#sandbox/control/callers.ts'
import { ChatControl } from '#sandbox/control/chat.ts'
import { SmsControl } from '#sandbox/control/sms.ts'
import { Pbx } from '#sandbox/pbx.ts'
import { SmsServer } from '#sandbox/services/sms/server.ts'
import { colleagueLife } from './colleagues.ts'

test('who is written to answers once to all of it, calls when asked to, and comes when attention is needed', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const pbx = new Pbx([colleagueLife], () => undefined)
  onTestFinished(() => pbx.exchange.close())
  const [nora, priya] = ['nora', 'priya'].map((name) => findPerson(pbx, `${name}@larkfield.test`))
  const chat = new ChatControl(pbx)
  chat.startWith('nothing')
  const session_id = chat.between('nora', 'priya')
  const write = (body: string) =>
    chat.act('nora', ChatActions.SEND_MESSAGE, { session_id, msg_id: body, msg_type: 'text', body })
  const said = () => chat.sessionsOf('nora')[0]?.messages.map(({ body }) => body.content)

  write('Hello')
  vi.advanceTimersByTime(2000)
  write('Could you call me?')
  vi.advanceTimersByTime(5000)
  expect(said()).toEqual(['Hello', 'Could you call me?', 'Sure, one moment.'])
  vi.advanceTimersByTime(2000)
  expect(pbx.exchange.legsOf(nora!)).toMatchObject([{ record: { connectedNum: '202' } }])

  pbx.approaches.emit('nudged', nora!, priya!)
  vi.advanceTimersByTime(5000)
  expect(said()?.at(-1)).toMatch('Here I am')

  const texts = new SmsControl(pbx)
  texts.startWith('nothing')
  const conversation = new SmsServer(pbx).open(smsLines.direct.number, '+46701740699')
  pbx.approaches.emit('texted', conversation, 'Thank you')
  vi.advanceTimersByTime(5000)
  expect(texts.messagesWith('+46701740699')).toMatchObject([{ message: 'You are welcome!' }])
})
