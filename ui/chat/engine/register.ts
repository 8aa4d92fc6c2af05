// Adds the engines and store modules of chat to the page.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { disconnectDatabase, initDatabase } from '#ui/chat/engine/chatDatabase.ts'
import { chat } from '#ui/chat/engine/store/chat.store.ts'
import { threads } from '#ui/chat/engine/store/threads.store.ts'
import { setSurroundings } from '#ui/chat/records/surroundings.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { session } from '#ui/state/session/session.ts'
import { addModule, store } from '#ui/state/store.ts'

addModule('chat', chat)
addModule('threads', threads)
registerEngine('chat', ChatAPI)
registerEngine('chatDatabase', { initDatabase })
onEnd('link', () => ChatAPI.makeChatStateMachineTransition('RESET'))
onEnd('link', disconnectDatabase)

setSurroundings({
  translate: (key, named) => t(key, named),
  currentUserId: () => session.currentUserId,
  userById: (userId) => store.getters.getContactByUserId(userId),
  contactById: (userId) => store.state.contacts?.getByUserId(userId),
  sessionById: (sessionId) => store.getters['chat/sessionsById'].get(sessionId),
})
