import { expect, test, vi } from 'vitest'
import { setupPermissions } from '#host/main/pages/permissions.ts'

type Handler = (...args: unknown[]) => unknown
const handlers: Record<string, Handler> = {}
vi.mock('electron', () => {
  const keep = (name: string) => (handler: Handler) => (handlers[name] = handler)
  const defaultSession = {
    setPermissionRequestHandler: keep('request'),
    setPermissionCheckHandler: keep('check'),
    setDevicePermissionHandler: keep('device'),
    on: () => undefined,
  }
  return { app: { isPackaged: true }, protocol: {}, session: { defaultSession } }
})
setupPermissions()

test.each([
  ['media', 'app://webapp/voice', true],
  ['media', 'https://sign-on.example/', false],
  ['openExternal', 'app://webapp/chat', false],
])('the permission for %s asked by %s: %s', (permission, requestingUrl, granted) => {
  const decide = vi.fn()
  handlers.request?.(null, permission, decide, { requestingUrl })
  expect(decide).toHaveBeenCalledExactlyOnceWith(granted)
})

test('only our own pages hear that they may use the microphone', () => {
  const origins = ['app://webapp', 'https://sign-on.example']
  expect(origins.map((origin) => handlers.check?.(null, 'media', origin))).toEqual([true, false])
})

test.each([
  ['hid', 'Jabra Engage 75', 'app://webapp', true],
  ['hid', 'Gaming Mouse', 'app://webapp', false],
  ['hid', 'Jabra Engage 75', 'https://crm.example', false],
  ['usb', 'Jabra Engage 75', 'app://webapp', false],
])('the %s device "%s" asked by %s: %s', (deviceType, name, origin, allowed) => {
  expect(handlers.device?.({ deviceType, device: { name }, origin })).toBe(allowed)
})
