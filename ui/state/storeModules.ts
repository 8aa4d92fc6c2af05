// Makes the main window's store, with the modules that the sign-in needs. All others come with their area's engine.
import { media } from '#ui/state/media.ts'
import { preferences } from '#ui/state/preferences/preferences.ts'
import { root } from '#ui/state/root/root.ts'
import { presence } from '#ui/state/session/presenceModule.ts'
import { socket } from '#ui/state/session/socket.ts'
import { setUpStore } from '#ui/state/store.ts'

export const firstModules = { media, preferences, presence, socket }

setUpStore(root, firstModules)
