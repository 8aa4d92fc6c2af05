// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import '#ui/chat/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { nextTick, type Component, type SetupContext } from 'vue'
import { CallDirection, CallHistoryCallType } from '#ui/calls/callHistory.wire.ts'
import PickedPerson from '#ui/calls/people/PickedPerson.vue'
import { Voicemail } from '#ui/calls/engine/voicemail/voicemail.ts'
import { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import CallHistoryRow from '#ui/calls/voice/history/CallHistoryRow.vue'
import VoicemailList from '#ui/calls/voice/voicemail/VoicemailList.vue'
import MentionList from '#ui/chat/composer/MentionList.vue'
import ContactIdle from '#ui/chat/contact/ContactIdle.vue'
import ConversationItem from '#ui/chat/conversations/ConversationItem.vue'
import GroupChatParticipantItem from '#ui/chat/groups/GroupChatParticipantItem.vue'
import SelectedSessionItem from '#ui/chat/picker/SelectedSessionItem.vue'
import SessionList from '#ui/chat/picker/SessionList.vue'
import DirectoryListItem from '#ui/contacts/directory/DirectoryListItem.vue'
import SMSContactItem from '#ui/sms/list/SMSContactItem.vue'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit } from '#ui/state/store.ts'
import { session } from '#ui/storage/testing/records.ts'
import { mount } from '#ui/testing/mount.ts'
import PeopleStrip from '#ui/widgets/people/PeopleStrip.vue'

/** Shows every row: without a layout, the real list would take none to be in view. */
vi.mock('#ui/kit/lists/VirtualRows.vue', () => ({
  default: ({ count }: { count: number }, { slots }: SetupContext) =>
    Array.from({ length: count }, (_, index) => slots.default?.({ index })),
}))

const PAST_CALL = {
  id: '1',
  remoteName: '',
  duration: 0,
  timestamp: 0,
  direction: CallDirection.INCOMING,
  type: CallHistoryCallType.REGULAR,
}

test.each<[string, Component, (person: Contact) => Record<string, unknown>]>([
  ['the directory', DirectoryListItem, (item) => ({ item, itemDraggable: true })],
  ['the target of a call', PickedPerson, (person) => ({ person })],
  ['the members of a group', GroupChatParticipantItem, (participant) => ({ participant })],
  ['the targets of a message', SessionList, (person) => ({ sessions: [person], selectedSessions: [] })],
  ['the chosen ones', SelectedSessionItem, (session) => ({ session })],
  ['a mention', MentionList, (person) => ({ id: 'm', focused: 0, members: [person] })],
  ['the list of chats', ConversationItem, (conversation) => ({ conversation })],
  ['a new text message', SMSContactItem, (contact) => ({ name: contact.name, contact, collapsed: false })],
  [
    'the past calls',
    CallHistoryRow,
    ({ extension: remoteNumber }) => ({ call: new CallHistoryItem({ ...PAST_CALL, remoteNumber }) }),
  ],
  [
    'the mailbox',
    VoicemailList,
    ({ name, extension }) => ({
      voicemails: Voicemail.listOf(
        [{ callerid: `${name} <${extension}>`, duration: 1, file_name: '', timestamp: 1 }],
        'old',
      ),
      player: { isSelected: () => false, isPlaying: () => false, isOpened: () => true },
    }),
  ],
  ['a meeting to plan', PeopleStrip, (contact) => ({ people: [{ key: 'p', name: contact.name, contact }] })],
  ['the top of a chat', ContactIdle, (contact) => ({ contact, chatSession: session(contact.user_id) })],
])(
  'in %s the extension tells namesakes apart, and stands beside nobody else',
  async (_, component, propsFor) => {
    vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(500)
    const people = ['Anna Nowak', 'Bo Lind', 'anna nowak'].map(
      (name, at) => new Contact({ name, extension: `10${at}`, user_id: `u${at}` }),
    )
    commit('SET_CONTACTS', people)
    const roots = people.map((person) => mount(component, propsFor(person)).root)
    await nextTick()
    // The number has an element of its own, since the end of a long name may be cut off.
    const numbers = roots.map((root) => root.querySelector('.number')?.textContent)
    expect(numbers).toEqual(['(100)', undefined, '(102)'])
  },
)

test('a colleague who also calls from a mobile is no namesake of their own in the mailbox', async () => {
  const mobile = '0048221234567'
  commit('SET_CONTACTS', [
    new Contact({ name: 'Bo Lind', extension: '101', mobile_phones: [{ [mobile]: 'mobile' }] }),
  ])
  const numbersOf = async (...numbers: string[]) => {
    const records = numbers.map((number) => ({
      callerid: `Bo Lind <${number}>`,
      duration: 1,
      file_name: '',
      timestamp: 1,
    }))
    const player = { isSelected: () => false, isPlaying: () => false, isOpened: () => true }
    const { root } = mount(VoicemailList, { voicemails: Voicemail.listOf(records, 'old'), player })
    await nextTick()
    return root.querySelectorAll('.number').length
  }
  expect(await numbersOf('101', mobile)).toBe(0)
  expect(await numbersOf('101', '0048227654321')).toBe(2)
})
