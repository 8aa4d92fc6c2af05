// The engines and store modules that a session needs; they load while the sign-in form shows. An area is one line here.
import { disconnectDatabase, initDatabase } from '#ui/chat/engine/chatDatabase.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { CallHistoryModule } from '#ui/calls/engine/history/callHistoryModule.ts'

registerEngine('callHistory', { create: (link) => new CallHistoryModule(link) })
registerEngine('chatDatabase', { initDatabase, disconnectDatabase })
