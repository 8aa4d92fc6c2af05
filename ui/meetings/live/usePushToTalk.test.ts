// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import BaseDialog from '#ui/kit/dialogs/BaseDialog.vue'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { usePushToTalk } from '#ui/meetings/live/usePushToTalk.ts'
import { mount } from '#ui/testing/mount.ts'

const ownSide = useOwnSideStore()
vi.mock('#ui/meetings/engine/audio/index.ts', () => {
  const setMicrophone = (isOn: boolean) => () => void (useOwnSideStore().microphoneEnabled = isOn)
  return { muteAudio: setMicrophone(false), unmuteAudio: setMicrophone(true) }
})

beforeEach(() => ownSide.$patch({ pushToTalkEnabled: true, microphoneEnabled: false }))

const view = { setup: () => (usePushToTalk(), () => null) }
const key = (type: string, init: KeyboardEventInit = {}, target: EventTarget = window) =>
  target.dispatchEvent(new KeyboardEvent(type, { key: ' ', bubbles: true, composed: true, ...init }))

test('the microphone is open only while space is held, wherever the release is heard', async () => {
  const { root, unmount } = mount(view)
  const field = document.createElement('input')
  root.append(field)
  const releases: (() => unknown)[] = [
    () => key('keyup'),
    () => key('keyup', { shiftKey: true }, field),
    () => {
      mount(BaseDialog, { modelValue: true })
      key('keyup', { ctrlKey: true })
    },
    () => key('keyup', { key: 'Meta' }),
    () => window.dispatchEvent(new Event('blur')),
    () => {
      ownSide.pushToTalkEnabled = false
      key('keyup')
    },
    () => (useScreensStore().hasRemoteControl = true),
    unmount,
  ]
  for (const release of releases) {
    ownSide.pushToTalkEnabled = true
    useScreensStore().hasRemoteControl = false
    key('keydown')
    key('keydown', { repeat: true })
    expect(ownSide.microphoneEnabled).toBe(true)
    release()
    await nextTick()
    expect(ownSide.microphoneEnabled, String(release)).toBe(false)
  }
})

test('a space that is typed opens nothing, and one opened by hand stays open', () => {
  const { root } = mount(view)
  const field = document.createElement('input')
  root.append(field)
  key('keydown', {}, field)
  expect(ownSide.microphoneEnabled).toBe(false)
  ownSide.microphoneEnabled = true
  key('keydown')
  key('keyup')
  expect(ownSide.microphoneEnabled).toBe(true)
})
