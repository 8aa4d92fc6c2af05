// The engines that the page has. A new one is a line here; the main window's page loads this file once.
import { disconnectDatabase, initDatabase } from '#ui/chat/chatDatabase.ts'
import { registerEngine } from '#ui/session/engines/engines.ts'
import { loginActor } from '#ui/session/login/loginActor.ts'
import { processSsoLoginParams } from '#ui/session/login/singleSignOn.ts'
import { CallHistoryModule } from '#ui/storage/callHistory/callHistoryModule.ts'

registerEngine('callHistory', { create: (link) => new CallHistoryModule(link) })
registerEngine('chatDatabase', { initDatabase, disconnectDatabase })
registerEngine('login', loginActor)
registerEngine('singleSignOn', { processSsoLoginParams })
