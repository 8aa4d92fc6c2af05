// The demo's groups.
import { addParticipants, leave, renameGroup } from '#sandbox/services/chat/groups.ts'
import { pin } from '#sandbox/services/chat/messages.ts'
import type { ChatData } from '#sandbox/services/chat/model.ts'
import { mute, pinSession } from '#sandbox/services/chat/sessions.ts'
import { createThread, muteThread } from '#sandbox/services/chat/threads.ts'
import { DAY, everybody, idOf, Script } from './script.ts'

export function writeGroups(data: ChatData): void {
  writeHarbour(data)

  const sales = new Script(data, 360 * DAY, 'nora', ['tomasz', 'amara', 'maria'], {
    id: 'sales',
    name: 'Sales',
    isShared: true,
  })
  pinSession(sales.as('nora'))
  sales.chatter(['nora', 'tomasz', 'amara', 'maria'], 1990, 360 * DAY, 42 * DAY)
  addParticipants(sales.ago(41 * DAY).as('nora'), [idOf('sofia'), idOf('finn')])
  sales.talk(2 * DAY, ['nora', 'Please have your numbers in by Friday'], ['maria', 'Mine are in']).read()
  sales.talk(25, ['tomasz', 'Poland is updated'], ['amara', 'Nigeria too'])
  sales.ago(12).share('sofia', 'forecast')
  sales.ago(11).say('sofia', 'The forecast for Q2 is in')
  sales.delivered()

  const firmware = new Script(data, 150 * DAY, 'soren', ['nora', 'priya', 'hanako', 'ingrid', 'thijs'], {
    id: 'firmware',
    name: 'Firmware releases',
  })
  mute(firmware.as('nora'), true)
  firmware.chatter(['soren', 'priya', 'hanako'], 30, 150 * DAY, 3 * DAY).read()
  firmware
    .talk(
      58,
      ['hanako', 'The build of 4.2.1 is green'],
      ['priya', 'It runs on the test mast'],
      ['ingrid', '4.2.1 is signed'],
    )
    .delivered()

  const staff = everybody.filter((who) => who !== 'henrik')
  const company = new Script(data, 300 * DAY, 'ngaio', staff, {
    id: 'everybody',
    name: 'All of Larkfield',
    isShared: true,
  })
  company.talk(7 * DAY, ['ngaio', 'The winter party is on the 19th. Families are welcome!'])
  company.react(company.ago(7 * DAY - 9).say('soren', 'Engineering brings the snow machine'), {
    nora: 5,
    amara: 5,
    priya: 6,
    gulsah: 1,
    samuel: 3,
  })
  company.read()

  const alarms = new Script(data, 30 * DAY, 'samuel', ['nora', 'gulsah', 'kwabena', 'agnieszka', 'ngaio'], {
    id: 'field',
    name: 'Field reports',
  })
  mute(alarms.as('nora'), true)
  alarms.talk(29 * DAY, ['samuel', 'Everything from the field goes here']).read()
  // Nora has read these: with such a backlog, a newcomer's first badge would be "99+", and stay so whatever arrives.
  alarms
    .chatter(['gulsah', 'kwabena', 'agnieszka', 'samuel'], 120, 20 * DAY, 9 * DAY)
    .delivered()
    .read({ but: 'ngaio' })

  const lunch = new Script(data, 220 * DAY, 'thijs', ['nora', 'soren', 'roisin', 'gulsah'], {
    id: 'lunch',
    name: 'Lunch',
  })
  renameGroup(lunch.as('thijs'), 'Lunch walk')
  leave(lunch.ago(50 * DAY).as('thijs'))
  lunch.talk(16 * DAY, ['roisin', 'Round the lake today?'], ['soren', 'Ten minutes, at the gate']).read()

  const fair = new Script(data, 280 * DAY, 'maria', ['nora', 'hanako', 'tomasz'], {
    id: 'fair',
    name: 'Trade fair Osaka',
  })
  fair
    .talk(
      100 * DAY,
      ['hanako', 'The stand is packed and on its way back'],
      ['nora', 'Well done, everybody. I’ll leave you to the rest.'],
    )
    .read()
  leave(fair.ago(99 * DAY).as('nora'))
  fair.read()
}

/** The group that is pinned on top, with a bit of everything. */
function writeHarbour(data: ChatData): void {
  const group = { id: 'harbour', name: 'Gdańsk harbour rollout' }
  const harbour = new Script(data, 21 * DAY, 'nora', ['tomasz', 'amara', 'soren', 'priya', 'nguyet'], group)
  pinSession(harbour.as('nora'))
  harbour.talk(
    21 * DAY,
    ['nora', 'The port has signed: six stations, the first on pier 3.'],
    ['soren', 'Splendid. Who has the drawings of the pier?'],
    ['tomasz', 'I get them on Monday'],
  )

  const cabling = harbour.ago(14 * DAY).say('priya', 'Let’s keep everything about the cabling in one place')
  createThread(harbour.as('priya'), cabling, 'Cabling on the pier')
  harbour.chatter(['priya', 'tomasz', 'soren', 'nora'], 60, 14 * DAY, 4 * DAY, { thread: cabling })

  const handover = harbour
    .ago(3 * DAY)
    .say('soren', 'Handover is on Friday at 14:00, pier 3. Bring your gate pass.')
  pin(harbour.as('soren'), handover)

  harbour.react(harbour.ago(48).share('tomasz', 'pier'), { amara: 4, soren: 4, priya: 3, nora: 3 })
  const voice = harbour.ago(47).share('tomasz', 'voice')
  harbour.ago(39).say('nora', 'Does the crane alarm use the new limit?', { replyTo: voice })
  const limit = harbour
    .ago(30)
    .say(
      'priya',
      '```python\nif gust > 28:  # m/s\n    alert("stop")\n```\nYes, I raised it from 24 this morning.',
    )
  harbour.react(limit, { tomasz: 2, soren: 2 }).read()

  createThread(harbour.ago(9).as('nguyet'), limit, 'The new gust limit')
  muteThread(harbour.as('nora'), limit, false)
  harbour.say('nguyet', 'I ran it against last week’s storm.', { thread: limit })
  harbour.ago(6).say('nguyet', 'It matches the reference sensor.', { thread: limit })
  harbour.ago(2).say('soren', `[${idOf('nora')}:Nora Lindqvist] can you sign this before noon?`, {
    mentions: [idOf('nora')],
  })
  harbour.ago(1).share('soren', 'report')
  harbour.delivered()
}
