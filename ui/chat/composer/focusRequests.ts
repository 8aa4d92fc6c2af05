// Lets the list of chats, and a thread that closes, hand the keyboard to the open chat's composer, which lies on another
// branch of the page.
import { Emitter } from '#ui/foundation/emitter.ts'

export const focusRequests = new Emitter<{ chat: [] }>()
