// Tokens on the desktop: readable by every window of the program, and by nobody who reads its folder.
import '#ui/testing/desktopPage.ts'
import { beforeEach, expect, test, vi } from 'vitest'

const reverse = (text: string) => Promise.resolve(Array.from(text).reverse().join(''))
beforeEach(() => {
  localStorage.clear()
  Object.assign(desktopAPI!, { sealText: reverse, unsealText: reverse })
})

async function load() {
  vi.resetModules()
  return (await import('./tokenStorageService.ts')).TokenStorageService
}

test('a token is stored sealed, and known again after a restart', async () => {
  const tokens = await load()
  tokens.setAuthToken('first')
  tokens.setAuthToken('second')
  expect(tokens.getAuthToken()).toBe('second')
  await vi.waitFor(() => expect(localStorage.getItem('auth-token')).toBe('sealed:dnoces'))
  expect((await load()).getAuthToken()).toBe('second')
})

test('a removed token stays away, even when it is still being sealed', async () => {
  const tokens = await load()
  tokens.setAccessToken('7', 'x')
  tokens.removeAll()
  await new Promise((resolve) => setTimeout(resolve))
  expect([tokens.getAccessToken('7'), localStorage.getItem('access-token-7')]).toEqual([null, null])
})

test('what an earlier version stored in clear is sealed', async () => {
  localStorage.setItem('auth-token', 'old')
  expect((await load()).getAuthToken()).toBe('old')
  await vi.waitFor(() => expect(localStorage.getItem('auth-token')).toBe('sealed:dlo'))
})

test('where the system keeps no secrets, tokens last as long as the page', async () => {
  Object.assign(desktopAPI!, { sealText: () => Promise.resolve('') })
  const tokens = await load()
  tokens.setAuthToken('x')
  await new Promise((resolve) => setTimeout(resolve))
  expect([tokens.getAuthToken(), localStorage.getItem('auth-token')]).toEqual(['x', null])
})
