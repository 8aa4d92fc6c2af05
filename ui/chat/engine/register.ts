// Adds the engines and store modules of chat to the page.
import { disconnectDatabase, initDatabase } from '#ui/chat/engine/chatDatabase.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'

registerEngine('chatDatabase', { initDatabase, disconnectDatabase })
