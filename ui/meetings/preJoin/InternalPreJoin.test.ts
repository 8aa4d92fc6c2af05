// @vitest-environment happy-dom
// What the user has chosen for one meeting doesn't hold for the next.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { h, nextTick, reactive, type FunctionalComponent } from 'vue'
import { joinMeeting } from '#ui/meetings/engine/service/oneMeeting.ts'
import InternalPreJoin from '#ui/meetings/preJoin/InternalPreJoin.vue'
import { mount } from '#ui/testing/mount.ts'

vi.mock('vue-router', () => ({ useRouter: () => ({}) }))
vi.mock('#ui/meetings/engine/service/oneMeeting.ts', () => ({
  joinMeeting: vi.fn(() => new Promise(() => {})),
}))
vi.mock('#ui/meetings/preJoin/DeviceChoices.vue', () => ({ default: () => null }))
vi.mock('#ui/meetings/preJoin/PreJoin.vue', () => {
  const Switch: FunctionalComponent<object, { 'update:microphone': (isOn: boolean) => void }> = (
    _,
    { emit, slots },
  ) => [h('button', { onClick: () => emit('update:microphone', true) }), slots.default?.()]
  return { default: Switch }
})

test('whoever goes on to another meeting while the first still answers comes only there, and as they choose there', async () => {
  const page = reactive({ meetingNumber: 'first' })
  const { root } = mount(InternalPreJoin, page)
  const join = () => root.querySelector('form')?.dispatchEvent(new Event('submit'))
  root.querySelector('button')?.click()
  join()
  page.meetingNumber = 'second'
  await nextTick()
  join()
  expect(vi.mocked(joinMeeting).mock.calls).toMatchObject([
    ['first', {}, { aborted: true }],
    ['second', { microphone: false }, { aborted: false }],
  ])
})
