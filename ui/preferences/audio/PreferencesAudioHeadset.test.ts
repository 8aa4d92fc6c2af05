// @vitest-environment happy-dom
// Finding a headset, its state, and the rule of the primary Poly device.
import '#ui/testing/store.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { headsetIntegration } from '#ui/calls/engine/headset/headsetIntegration.ts'
import PreferencesAudioHeadset from '#ui/preferences/audio/PreferencesAudioHeadset.vue'
import { session } from '#ui/state/session/session.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

const setHid = (value: unknown) => Object.defineProperty(navigator, 'hid', { value, configurable: true })
const devices = (...names: string[]) => names.map((productName) => ({ productName }))

async function click(root: Element, selector: string) {
  root.querySelector<HTMLElement>(selector)?.click()
  await nextTick()
}

beforeEach(() => {
  commit('CLEAR_STATE')
  session.currentUserId = 'nora'
})

test('a browser that cannot reach headsets says so, and offers nothing', () => {
  setHid(undefined)
  const { root } = mount(PreferencesAudioHeadset)
  expect(root.textContent).toContain("doesn't support headset integration")
  expect(root.querySelector('[role=checkbox], button:not([disabled])')).toBeNull()
})

test('a scanned headset is chosen and stored; one that is not reached can be tried again', async () => {
  const granted = () => Promise.resolve(devices('Sennheiser SC 60'))
  setHid({ requestDevice: granted, getDevices: granted })
  const retry = vi.spyOn(headsetIntegration, 'retryConnection')
  const { root } = mount(PreferencesAudioHeadset)
  await click(root, '[role=checkbox]')
  await click(root, '.text-button')
  await dispatch('preferences/setHeadsetConnectionStatus', 'notRunning')
  await vi.waitFor(() => expect(root.textContent).toMatch(/Not running.*EPOS Connect/s))
  expect(localStorage.getItem('preferences-audio-nora')).toContain(
    '"headset_device":"Sennheiser SC 60","headset_integration_enabled":true',
  )
  await click(root, '[aria-label="Try again"]')
  expect(retry).toHaveBeenCalledOnce()
})

test('the choice follows the primary Poly device, and the others are greyed out', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  setHid({})
  commit('media/SET_HEADSET_DEVICE_LIST', devices('Poly A', 'Poly B', 'Poly B', 'Jabra C'))
  await dispatch('preferences/setHeadsetIntegrationEnabled', true)
  await dispatch('preferences/setHeadsetDevice', 'Poly A')
  await dispatch('preferences/setHeadsetConnectionStatus', 'running')
  const { root } = mount(PreferencesAudioHeadset)
  vi.spyOn(headsetIntegration, 'activeProductName', 'get').mockReturnValue('Poly B')
  await vi.advanceTimersByTimeAsync(5000)
  expect(store.state.preferences.audio.headsetDevice).toBe('Poly B')
  expect(root.textContent).toContain('set as primary')
  await click(root, '[role=combobox]')
  const options = [...document.querySelectorAll('[role=option]')]
  expect(options.map((option) => [option.textContent.trim(), option.hasAttribute('aria-disabled')])).toEqual([
    ['Poly A', true],
    ['Poly B', false],
    ['Jabra C', false],
  ])
})
