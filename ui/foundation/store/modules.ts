// The modules of the root store. A new module is one line here.
import { preferences } from '#ui/foundation/store/preferences.ts'
import { socket } from '#ui/session/socket.ts'

export const modules = { preferences, socket }
