// What the page remembers of its one session with the PBX. `CvproxyManager` is this record with the operations on it.
import type { AuthCryptoService } from '#ui/foundation/signIn/authCrypto.ts'
import type { CallHistoryModule } from '#ui/calls/engine/history/callHistoryModule.ts'
import type { TokenProof } from '#ui/session/identity/deviceIdentity.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

export const session = {
  emitter,
  currentUserExt: '',
  /** The password of the extension's phone. */
  currentUserSecret: '',
  /** The chat user id: it names the user's database, and keys what belongs to the user in page storage. */
  currentUserId: '',
  /** Resolves when the latest accepted login has its database, and the PBX has the session's first requests. */
  beginning: Promise.resolve(),
  /** The user's calls as the PBX keeps them; null while nobody is signed in. */
  callHistory: null as CallHistoryModule | null,
  /** The cipher of the login in progress. */
  authCryptoService: null as AuthCryptoService | null,
  /** Stands for the single-sign-on token in that login. Made once: its key and its request must hold the same. */
  ssoProof: null as TokenProof | null,
}
