// The modules of the root store. A new module is one line here.
import { preferences } from '#ui/state/preferences/preferences.ts'
import { media } from '#ui/state/media.ts'
import { presence } from '#ui/state/session/presenceModule.ts'
import { socket } from '#ui/state/session/socket.ts'
import { callhistory } from '#ui/calls/engine/history/callHistoryStore.ts'

/** A function, so that a module may be loaded before the store that it belongs to. */
export const modules = () => ({ callhistory, media, preferences, presence, socket })
