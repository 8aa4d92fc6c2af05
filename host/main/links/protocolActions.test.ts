import { expect, test, vi } from 'vitest'
import { handleProtocolUrl } from '#host/main/links/protocolActions.ts'
import { state } from '#host/main/state.ts'

vi.mock('electron', () => ({ app: { isPackaged: true } }))

test('the number that started the program waits for the sign-in, until the user clicks another', () => {
  handleProtocolUrl('tel:101')
  state.isPageReady = true
  for (const link of ['varnok:pauserec', 'tel:nobody']) handleProtocolUrl(link)
  expect(state.pendingProtocolAction).toEqual({ type: 'dial', number: '101' })
  handleProtocolUrl('tel:102')
  expect(state.pendingProtocolAction).toBeUndefined()
})
