// @vitest-environment happy-dom
// What the program's other windows hear from the main one.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import type { AboutRequestPayload } from '#host/types/windows.ts'

const host = vi.hoisted(() => {
  const members = {
    broadcastTheme: vi.fn(),
    broadcastLanguage: vi.fn(),
    openAbout: vi.fn<(payload: AboutRequestPayload) => void>(),
    onAboutRequested: vi.fn<(listener: () => void) => void>(),
    offAboutRequested: vi.fn(),
  }
  const desktopAPI: object = new Proxy(members, {
    get: (known, name) => (Reflect.get(known, name) as unknown) ?? (() => undefined),
  })
  Object.assign(globalThis, { desktopAPI })
  return members
})

import { useHostWindows } from '#ui/app/hostWindows.ts'
import { showLanguage } from '#ui/foundation/internationalisation.ts'
import { CorvaneInfo } from '#ui/state/root/corvaneInfo.ts'
import { commit } from '#ui/state/store.ts'

test('other windows follow the look and the language, and About gets plain facts', async () => {
  document.body.className = 'desktop theme-dark'
  const app = createApp({ setup: useHostWindows, render: () => null })
  app.mount(document.createElement('div'))

  document.body.className = 'desktop theme-navyBlue'
  await vi.waitFor(() => expect(host.broadcastTheme).toHaveBeenCalledWith('desktop theme-navyBlue'))
  await showLanguage('it')
  await vi.waitFor(() => expect(host.broadcastLanguage.mock.calls).toEqual([['it']]))

  const request = host.onAboutRequested.mock.calls[0]![0]
  request()
  commit('SET_CORVANE_INFO', new CorvaneInfo('8.1', '7', 'c0ffee', 'larkfield', 'L-1'))
  request()
  const [[empty], [full]] = host.openAbout.mock.calls as [[AboutRequestPayload], [AboutRequestPayload]]
  const page = { softbrand: null, theme: 'desktop theme-navyBlue', language: 'it' }
  expect(empty).toEqual({ ...page, corvaneInfo: null })
  expect(structuredClone(full)).toMatchObject({
    ...page,
    corvaneInfo: { version: '8.1', cvproxy_commit: 'c0ffee', multi_tenant: true },
  })

  app.unmount()
  expect(host.offAboutRequested).toHaveBeenCalledOnce()
})
