// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/chat/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { h, nextTick, shallowReactive } from 'vue'
import ContactIdle from '#ui/chat/contact/ContactIdle.vue'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { session } from '#ui/storage/testing/records.ts'
import { mount } from '#ui/testing/mount.ts'

const broken = { toString: () => expect.fail('It breaks in the middle') }

vi.mock('#ui/chat/view/Chat.vue', () => ({
  default: {
    props: ['chatSession'],
    render: ({ chatSession: { id } }: { chatSession: ChatSession }) =>
      h('p', { title: id === 'Cy' && broken }, `to ${id}`),
  },
}))

test('nobody stands above the text of somebody else, whatever has become of the page', async () => {
  for (const event of ['GET_SYNC', 'SAVE_SYNC'] as const) ChatAPI.makeChatStateMachineTransition(event)
  const about = (name: string) => ({
    contact: new Contact({ user_id: name, name, extension: name }),
    chatSession: session(name),
  })
  const props = shallowReactive(about('Anna'))
  vi.spyOn(console, 'warn').mockReturnValue()
  const { root } = mount(() => h(ContactIdle, Object.assign({}, props)))
  const shown = () => [root.querySelector('h2')?.textContent, root.querySelector('p')?.textContent]
  expect(shown()).toEqual(['Anna', 'to Anna'])
  // A browser that translates the page replaces its text nodes like this.
  for (const text of root.querySelector('h2')!.childNodes) {
    const translated = document.createElement('span')
    translated.textContent = text.textContent
    text.replaceWith(translated)
  }
  Object.assign(props, about('Bo'))
  await nextTick()
  expect(shown()).toEqual(['Bo', 'to Bo'])
  Object.assign(props, about('Cy'))
  await expect(nextTick()).rejects.toThrow('in the middle')
  expect(shown()).toEqual([undefined, undefined])
})
