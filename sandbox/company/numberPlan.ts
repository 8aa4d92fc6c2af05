// The numbers of Larkfield that are no person's: access codes, parking lots, rooms, groups and queues.
import type {
  AddressRecord,
  CallerIdRecord,
  ParkingLotRecord,
  QueueRecord,
  RingGroupRecord,
} from '#ui/session/configuration.wire.ts'

/** The codes that phones dial after a "*". */
export const accessCodes = {
  cmd_voicemail: '123',
  cmd_vm_transfer: '125',
  cmd_monitoring: '199',
  cmd_speakerphone_page: '399',
  cmd_dnd_on: '78',
  cmd_dnd_off: '79',
  cmd_cf: '71',
  cmd_cf_off: '72',
  cmd_fm: '520',
  cmd_fm_off: '521',
  cmd_gh: '510',
  cmd_gh_off: '511',
  cmd_agent_login: '202',
  cmd_agent_logout: '203',
  cmd_agent_dlogout: '204',
}

export const defaultLot: ParkingLotRecord = { name: 'Default', ext: '700', start: 701, end: 709 }

export const parkingLots: ParkingLotRecord[] = [
  { name: 'Sales', ext: '710', start: 711, end: 715 },
  { name: 'Reception', ext: '720', start: 721, end: 721 },
]

export const rooms = [
  { number: '801', name: 'Lighthouse' },
  { number: '802', name: 'Wind Tunnel' },
  { number: '803', name: 'Partner Forum' },
] as const

/** Instant conferences take the free numbers from this one on. */
export const FIRST_INSTANT_CONFERENCE = 8100

/** Groups whose members' phones ring all at once. A call through an enhanced group says so. */
export const ringGroups: (RingGroupRecord & {
  members: string[]
  /** The members who have to log in before their phones ring. */
  loggedOut?: string[]
  isEnhanced: boolean
})[] = [
  { ext: '601', name: 'Sales', members: ['101', '102', '103'], isEnhanced: false },
  { ext: '602', name: 'Sales', members: ['101', '104', '106'], isEnhanced: true },
  {
    ext: '603',
    name: 'Workshop',
    members: ['201', '202', '204'],
    loggedOut: ['204'],
    isEnhanced: true,
    login_required: true,
  },
]

export const queues: QueueRecord[] = [
  {
    number: '501',
    name: 'Support',
    members: ['Agent/2001', 'Agent/2002', 'Agent/2003', 'Agent/2004'],
    feedback_form_enabled: true,
    queue_dispositions: [
      { id: '1', name: 'Solved', hotkey: '1', color: '#1b7f4d' },
      { id: '2', name: 'Call back', hotkey: '2', color: '#ffd54a' },
      { id: '3', name: 'Passed on to Engineering', hotkey: '3', color: '#1f3f8f' },
      { id: '4', name: 'Spare part ordered', hotkey: '4', color: '#bfe6ff' },
      { id: '5', name: 'Wrong number', hotkey: 'w', color: '#a32d2d' },
    ],
  },
  {
    number: '502',
    name: 'Orders',
    members: ['Agent/2001', 'Agent/2003', 'Agent/2005'],
    queue_dispositions: [],
  },
]

export const ivrs = [{ number: '400', name: 'Main menu' }]

export const callerIds: CallerIdRecord[] = [
  { number: '0012025550100', description: 'Switchboard' },
  { number: '0012025550101', description: 'Sales' },
  { number: '00442079460100', description: 'London office' },
]

export const projectCodes: CallerIdRecord[] = [
  { number: '4410', description: 'Harbour masts' },
  { number: '4425', description: 'Alpine stations' },
]

const unmarked = { zip4: '', floor: '', room: '' }

export const addresses: AddressRecord[] = [
  {
    id: '1',
    label: 'Head office',
    street: '14 Larkfield Lane',
    city: 'Portland',
    state: 'ME',
    zip5: '04101',
    zip4: '2207',
    floor: '3',
    room: '312',
  },
  {
    ...unmarked,
    id: '2',
    label: 'Workshop',
    street: '220 Vane Road',
    city: 'Bath',
    state: 'ME',
    zip5: '04530',
  },
  { ...unmarked, id: '3', label: '', street: '7 Summit Way', city: 'Gorham', state: 'NH', zip5: '03581' },
]
