// A session that has neither a password nor tokens for the REST API, as after a reload during its sign-in.
import '#ui/testing/desktopPage.ts'
import '#ui/testing/store.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { accountId } from '#ui/session/handshake/savedAccount.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { AuthService } from '#ui/session/rest/authService.ts'
import { startRestSession } from '#ui/session/rest/restSession.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import type { Engines } from '#ui/state/engines/ports.ts'
import { session } from '#ui/state/session/session.ts'

afterEach(() => {
  localStorage.clear()
  vi.restoreAllMocks()
})

test.each([
  { user: 'nora', kept: 'secret', logins: [], offers: 0 },
  { user: 'tomasz', kept: 'secret', logins: [['tomasz@larkfield.test', 'secret', '', '']], offers: 0 },
  { user: 'tomasz', kept: '', logins: [], offers: 1 },
])(
  "with only Nora's token stored: $user, for whom the host keeps $kept",
  async ({ user, kept, ...wanted }) => {
    const offer = vi.spyOn(toast, 'custom').mockReturnValue('')
    const service = new AuthService()
    const login = vi
      .spyOn(service, 'loginWithEmailAndPassword')
      .mockResolvedValue({ access_token: '', refresh_token: '' })
    TokenStorageService.setAccessToken('nora', 'token')
    session.currentUserId = user
    const userAccount = { id: accountId(), email: `${user}@larkfield.test` }
    registerEngine('login', { getSnapshot: () => ({ context: { userAccount } }) } as Engines['login'])
    Object.assign(desktopAPI!, { getAccountPassword: () => Promise.resolve(kept) })

    const { loginEnded, stop } = startRestSession(service)
    await loginEnded
    stop()
    expect({ logins: login.mock.calls, offers: offer.mock.calls.length }).toEqual(wanted)
  },
)
