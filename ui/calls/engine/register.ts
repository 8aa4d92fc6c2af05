// Adds the engines and store modules of calls to the page.
import { callhistory } from '#ui/calls/engine/history/callHistory.store.ts'
import { CallHistoryModule } from '#ui/calls/engine/history/callHistoryModule.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { addModule } from '#ui/state/store.ts'

addModule('callhistory', callhistory)
registerEngine('callHistory', { create: (link) => new CallHistoryModule(link) })
