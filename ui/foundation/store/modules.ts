// The modules of the root store. A new module is one line here.
import { preferences } from '#ui/foundation/preferences/preferences.ts'
import { media } from '#ui/foundation/store/media.ts'
import { presence } from '#ui/session/presence/presenceModule.ts'
import { socket } from '#ui/session/socket.ts'
import { callhistory } from '#ui/storage/callHistory/callHistoryStore.ts'

/** A function, so that a module may be loaded before the store that it belongs to. */
export const modules = () => ({ callhistory, media, preferences, presence, socket })
