// What the sign-in makes of the settings that an administrator gave to all computers of a company.
import '#ui/testing/desktopPage.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import type { MsiEnterpriseConfig } from '#host/types/app.ts'

const none = { hasAuthToken: false, hasSsoToken: false }
const config = { server: 'pbx.test', email: 'nora@larkfield.test', password: 'from-the-administrator' }
const setAccountData = vi.fn(() => Promise.resolve())

async function provision(given: MsiEnterpriseConfig, tokens = none) {
  Object.assign(desktopAPI!, { getMsiConfig: () => Promise.resolve(given), setAccountData })
  vi.resetModules()
  const { applyMsiProvisioning } = await import('./provisioning.ts')
  const { loginActor } = await import('./loginActor.ts')
  const { store } = await import('#ui/foundation/store/store.ts')
  const { logger } = await import('#ui/foundation/logger.ts')
  const result = await applyMsiProvisioning(tokens)
  expect(JSON.stringify(logger.getEntries())).not.toContain('from-the-administrator')
  return { result, account: loginActor.getSnapshot().context.userAccount, socket: store.state.socket }
}

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

test('a complete account for business signs in by itself', async () => {
  const { result, socket } = await provision({ ...config, edition: 1 })
  expect(result).toEqual({
    edition: 1,
    credentials: { email: config.email, password: config.password },
  })
  expect(socket.serverIp).toBe('pbx.test')
})

test('an agent finds the account and adds number and PIN', async () => {
  const { result, account } = await provision({ ...config, edition: 2 })
  expect(result).toEqual({ edition: 2 })
  expect(account).toMatchObject({ id: 'pbx.test:nora@larkfield.test', edition: 2 })
  expect(setAccountData).toHaveBeenCalledWith(account?.id, config.password, '')
})

test('without an edition the form is filled in, with a session only the server is taken', async () => {
  const filled = await provision(config)
  expect([filled.result, filled.socket.userEmail]).toEqual([{ edition: null }, btoa(config.email)])
  const known = await provision({ ...config, edition: 1 }, { ...none, hasAuthToken: true })
  expect([known.result, known.socket.userEmail]).toEqual([{ edition: 1 }, ''])
})

test('a company with single sign-on opens the form for it; nothing given changes nothing', async () => {
  expect((await provision({ ssoLogin: true })).result).toEqual({ edition: null, ssoLogin: true })
  expect((await provision({ email: config.email })).result).toBeNull()
})
