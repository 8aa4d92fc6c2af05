// @vitest-environment happy-dom
// What the computer that shares its screen gets of the user's pointer and keys.
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, shallowRef } from 'vue'
import { sendRemoteInput } from '#ui/meetings/engine/screens/index.ts'
import { getKeysym } from '#ui/meetings/tiles/keysyms.ts'
import { placeIn } from '#ui/meetings/tiles/pointerPlace.ts'
import { useRemoteInput } from '#ui/meetings/tiles/useRemoteInput.ts'
import { mount, press } from '#ui/testing/mount.ts'

vi.mock('#ui/meetings/engine/screens/index.ts', () => ({
  sendRemoteInput: vi.fn(),
  sendClipboardText: vi.fn(),
}))

test('a pointer is where the picture shows it, and outside beside it', () => {
  const box = { left: 100, top: 50, width: 960, height: 720 }
  const at = (clientX: number, clientY: number, videoWidth = 1920, videoHeight = 1080) =>
    placeIn({ videoWidth, videoHeight }, box, { clientX, clientY })
  expect(at(580, 410)).toEqual({ x: 960, y: 540 })
  expect(at(580, 100)).toEqual({ x: 960, y: -80 })
  expect(at(580, 410, 1080, 1080)).toEqual({ x: 540, y: 540 })
  // The shared screen's first frame hasn't come yet.
  expect(at(580, 410, 0, 0)).toBeUndefined()
})

test.each([
  [{ key: 'z', code: 'KeyY' }, 0x7a],
  [{ key: 'ü', code: 'BracketLeft' }, 0xfc],
  [{ key: 'ł', code: 'KeyL' }, 0x1000142],
  [{ key: '😀', code: '' }, 0x101f600],
  [{ key: '4', code: 'Numpad4' }, 0x34],
  [{ key: 'ArrowLeft', code: 'Numpad4' }, 0xff51],
  [{ key: 'F5', code: 'F5' }, 0xffc2],
  [{ key: 'Control', code: 'ControlRight', location: 2 }, 0xffe4],
  [{ key: 'CapsLock', code: 'CapsLock' }, undefined],
  [{ key: 'Dead', code: 'Equal' }, undefined],
])('%o is the keysym %s', (event, keysym) =>
  expect(getKeysym(new KeyboardEvent('keydown', event))).toBe(keysym),
)

async function control(): Promise<HTMLElement> {
  vi.mocked(sendRemoteInput).mockClear()
  const view = shallowRef<HTMLElement | null>(null)
  mount(
    defineComponent(() => {
      useRemoteInput(view, shallowRef(null), () => true)
      return () => h('div', { ref: view })
    }),
  )
  await nextTick()
  return view.value!
}

test('an accent goes with its letter, and without one the letter goes alone', async () => {
  const view = await control()
  const tell = (type: string, key: string, code: string) =>
    view.dispatchEvent(new KeyboardEvent(type, { key, code, bubbles: true, cancelable: true }))
  const typed = (key: number) => [1, 0].map((pressed) => [{ type: 'key', key, pressed }])
  expect([tell('keydown', 'Dead', 'Equal'), tell('keydown', 'e', 'KeyE')]).toEqual([true, true])
  tell('keypress', 'é', 'KeyE')
  tell('keyup', 'e', 'KeyE')
  tell('keydown', 'Dead', 'Equal')
  tell('keydown', 'x', 'KeyX')
  tell('keyup', 'x', 'KeyX')
  expect(vi.mocked(sendRemoteInput).mock.calls).toEqual([...typed(0xe9), ...typed(0x78)])
})

test('what is typed there does nothing here, and a held key goes once', async () => {
  const view = await control()
  const heardHere = vi.fn()
  addEventListener('keydown', heardHere)
  for (const repeat of [false, true])
    expect(press(view, 'F5', { code: 'F5', repeat }).defaultPrevented).toBe(true)
  expect(heardHere).not.toHaveBeenCalled()
  expect(sendRemoteInput).toHaveBeenCalledExactlyOnceWith({ type: 'key', key: 0xffc2, pressed: 1 })
})
