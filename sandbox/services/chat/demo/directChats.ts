// The demo's chats of two.
import { edit, remove } from '#sandbox/services/chat/messages.ts'
import type { ChatData } from '#sandbox/services/chat/model.ts'
import { markUnread, pinSession } from '#sandbox/services/chat/sessions.ts'
import { DAY, Script, type Who } from './script.ts'

const LONG_CODE = `This is what the logger does each second:
\`\`\`c
static void sample_wind(struct station *station)
{
    const uint32_t pulses = counter_take(&station->cups);
    const float speed = pulses * METRES_PER_PULSE / SAMPLE_SECONDS + station->calibration.offset_metres_per_second;

    ring_push(&station->last_three_seconds, speed);
    const float gust = ring_mean(&station->last_three_seconds);
    if (gust > station->highest_gust) {
        station->highest_gust = gust;
    }
    if (gust > station->alarm_limit && !station->alarm_raised) {
        station->alarm_raised = true;
        relay_close(RELAY_CRANE_STOP);
        log_event(EVENT_GUST_ALARM, gust);
    }
}
\`\`\``

export function writeDirectChats(data: ChatData): void {
  const withNora = (other: Who, minutesAgo: number) => new Script(data, minutesAgo, 'nora', [other])
  writeLongChats(withNora)

  const amara = withNora('amara', 20 * DAY)
    .chatter(['amara', 'nora'], 18, 20 * DAY, 2 * DAY)
    .read()
  amara
    .talk(
      5.5,
      ['amara', 'Just out of the meeting with the port authority'],
      ['amara', 'Lagos signed for twelve stations'],
    )
    .delivered()

  const soren = withNora('soren', 9 * DAY)
  soren.talk(
    9 * DAY,
    ['nora', 'Can engineering do twelve masts by March?'],
    ['soren', 'If the bearings come in time, yes.'],
  )
  soren.ago(37).share('soren', 'voice')
  soren.read()

  const nguyet = withNora('nguyet', 4 * DAY)
  nguyet
    .talk(
      DAY + 40,
      ['nora', 'Could you check the certificate of sensor 4471?'],
      ['nguyet', 'Done. It is valid until next June.'],
    )
    .read()
  nguyet.ago(DAY).say('nora', 'Thank you, that was quick')
  nguyet.delivered()

  const ngaio = withNora('ngaio', 30 * DAY).talk(3 * DAY + 5, ['ngaio', 'Station 12 is back up, look:'])
  ngaio.ago(3 * DAY).share('ngaio', 'mast')
  ngaio.read()

  const maria = withNora('maria', 60 * DAY).chatter(['maria', 'nora'], 12, 60 * DAY, 6 * DAY)
  markUnread(
    maria
      .talk(2 * DAY, ['maria', 'Sevilla wants a second quote'])
      .read()
      .as('nora'),
  )

  const kwabena = withNora('kwabena', 70 * DAY)
  const lost = { id: 'demo-lost.zip', name: 'Logs of station 7.zip', size: 4_812_300, type: 'other' }
  kwabena.say('kwabena', JSON.stringify(lost), {}, 'file')
  kwabena.talk(70 * DAY - 5, ['nora', 'Got them, thanks']).read()

  const short: [Who, number, ...[Who, string][]][] = [
    [
      'echo',
      20,
      ['echo', 'Hello, I am Echo. Write to me, and I will answer with the same.'],
      ['echo', 'Call me to hear yourself. Or write “call me”, and I will call you.'],
    ],
    [
      'nora',
      6 * DAY,
      ['nora', 'Gate pass: renew before the 15th'],
      ['nora', 'Ask Søren about the heated rain gauge'],
    ],
    [
      'gulsah',
      8 * DAY,
      ['gulsah', 'İzmir asks for the manual in Turkish'],
      ['nora', 'It comes with the next release'],
    ],
    ['ingrid', 12 * DAY, ['ingrid', 'Your laptop is due for its update'], ['nora', 'Tonight, I promise']],
    [
      'hanako',
      26 * DAY,
      ['hanako', '大阪の展示会、ありがとうございました！'],
      ['nora', 'It was a pleasure. Until next year!'],
    ],
    ['sofia', 41 * DAY, ['nora', 'Welcome to the team, Sofia!'], ['sofia', 'Ευχαριστώ! Glad to be here.']],
    ['samuel', 130 * DAY, ['samuel', 'Can I borrow the demo station on Monday?'], ['nora', 'Of course']],
    [
      'henrik',
      340 * DAY,
      ['henrik', 'My customers are all in your folder now. Thank you for six good years!'],
      ['nora', 'We will miss you, Henrik.'],
    ],
  ]
  for (const [other, minutesAgo, ...lines] of short)
    withNora(other, minutesAgo)
      .talk(minutesAgo, ...lines)
      .read()
}

/** The chat with Tomasz has 300 messages; Priya's has one of every kind. */
function writeLongChats(withNora: (other: Who, minutesAgo: number) => Script): void {
  const tomasz = withNora('tomasz', 200 * DAY)
  pinSession(tomasz.as('nora'))
  tomasz
    .chatter(['tomasz', 'nora'], 297, 200 * DAY, DAY)
    .talk(
      93,
      ['tomasz', 'I’m at the harbour office, the crane driver is here too'],
      ['tomasz', 'Anything I should ask him?'],
      ['nora', 'Call me from the pier'],
    )
    .read()

  const priya = withNora('priya', 5 * DAY)
  pinSession(priya.as('nora'))
  const link = priya.say(
    'priya',
    'The data sheet is at https://docs.larkfield.test/ws-400/data-sheet, and questions go to support@larkfield.test',
  )
  priya.ago(5 * DAY - 4).say('nora', 'Is the range on page 2 still right?', { replyTo: link })
  const answer = priya.ago(5 * DAY - 6).say('priya', 'Up to 60 m/s')
  edit(priya.ago(5 * DAY - 7).as('priya'), {
    id: answer,
    type: 'text',
    content: 'Up to 75 m/s, I had the old cups in mind',
  })
  const mistake = priya.ago(5 * DAY - 8).say('priya', 'Wrong window, sorry')
  const posts = [
    priya.ago(4 * DAY).say('priya', LONG_CODE),
    priya.ago(4 * DAY - 3).say('nora', 'I understood `RELAY_CRANE_STOP`. That is the part that I sell.'),
    priya.ago(4 * DAY - 20).share('priya', 'cups'),
    priya.ago(4 * DAY - 22).share('nora', 'film'),
    priya.ago(4 * DAY - 24).share('nora', 'mast'),
    priya.ago(4 * DAY - 30).say('priya', 'The supplier has stopped making the old cups'),
    priya.ago(4 * DAY - 31).say('priya', 'And the new ones cost a third more'),
  ]
  for (const [at, id] of [link, ...posts].entries())
    priya.react(id, [2, 4, 5].includes(at) ? { priya: at + 1 } : { nora: at + 1 })
  remove(priya.as('priya'), mistake, true)
  priya.read()
}
