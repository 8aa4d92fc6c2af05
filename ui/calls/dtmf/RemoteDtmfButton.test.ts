// @vitest-environment happy-dom
// Typing the other party's digits into another application, on the systems that can.
import '#ui/testing/desktopPage.ts'
import { phone, record } from '#ui/calls/engine/testing/phonePage.ts'
import { expect, test, vi } from 'vitest'
import RemoteDtmfButton from '#ui/calls/dtmf/RemoteDtmfButton.vue'
import { callManager } from '#ui/calls/engine/callmanager/callManager.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { mount } from '#ui/testing/mount.ts'

test.each([
  ['win32', false, ['start', '4', 'stop']],
  ['darwin', true, ['start', '4', 'stop']],
  ['darwin', false, []],
  ['linux', true, []],
])('on %s (access to other applications: %s) the host is told %j', async (platform, hasAccess, expected) => {
  const told: string[] = []
  Object.assign(desktopAPI ?? {}, {
    platform,
    checkRemoteDtmfAccess: () => Promise.resolve(hasAccess),
    startRemoteDtmfWatch: () => told.push('start'),
    stopRemoteDtmfWatch: () => told.push('stop'),
    injectRemoteDtmf: (digit: string) => told.push(digit),
  })
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  await phone.speak('a')
  mount(RemoteDtmfButton, { callSession: phone.call('a') })
    .root.querySelector('button')
    ?.click()
  await phone.wait()
  for (const digit of ['4', '#']) callManager.takeRemoteDtmf({ uid: 'a', digit })
  callManager.finishCall(record('a'))
  expect(told).toEqual(expected)
})
