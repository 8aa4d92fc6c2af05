// @vitest-environment happy-dom
// Who hears the user while a call moves to another of their phones.
import { phone } from '#ui/calls/engine/testing/phonePage.ts'
import { expect, test, vi } from 'vitest'
import SwitchDevice from '#ui/calls/call/SwitchDevice.vue'
import { soundManager } from '#ui/calls/engine/sounds/soundManager.ts'
import { switchToDevice } from '#ui/session/requests/callRequests.ts'
import { mount } from '#ui/testing/mount.ts'

vi.mock('#ui/session/requests/callRequests.ts', { spy: true })

test('whoever moves a waiting call to another phone is no longer heard by the one they spoke with here', async () => {
  vi.spyOn(soundManager, 'playIncomingCallSounds').mockReturnValue()
  const move = async (uid: string) => {
    const { root, unmount } = mount(SwitchDevice, { uid })
    root.querySelector('button')?.click()
    await phone.wait()
    document.querySelector<HTMLElement>('[role=menuitem]')?.click()
    unmount()
    return phone.calls.filter((one) => one.softphone_options.onHold).map(({ call }) => call.uid)
  }
  await phone.speak('a')
  await phone.speak('b')
  expect(await move('b')).toEqual(['a'])
  expect(await move('a')).toEqual(['b', 'a'])
  // Whoever is being called would hear the other phone as soon as they answer.
  phone.dial('c', '103')
  await move('a')
  expect(vi.mocked(switchToDevice).mock.calls).toEqual([
    ['b', -1],
    ['a', -1],
  ])
})
