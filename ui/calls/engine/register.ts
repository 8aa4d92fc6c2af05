// Adds the engines and store modules of calls to the page.
import { watchCallKeys } from '#ui/calls/engine/callmanager/callKeys.ts'
import { callManager } from '#ui/calls/engine/callmanager/callManager.ts'
import { callmanager } from '#ui/calls/engine/callmanager/callmanager.store.ts'
import { watchTransferTargets } from '#ui/calls/engine/callmanager/transferWatch.ts'
import { conferences } from '#ui/calls/engine/conferencing/conferences.ts'
import { conferencing } from '#ui/calls/engine/conferencing/conferencing.store.ts'
import { mediaManager } from '#ui/calls/engine/devices/mediaManager.ts'
import { headsetIntegration } from '#ui/calls/engine/headset/headsetIntegration.ts'
import { callhistory } from '#ui/calls/engine/history/callHistory.store.ts'
import { CallHistoryModule } from '#ui/calls/engine/history/callHistoryModule.ts'
import { CallPopup } from '#ui/calls/engine/popup/callPopup.ts'
import { softphone } from '#ui/calls/engine/softphone/softphone.ts'
import { watchSoundOwner } from '#ui/calls/engine/softphone/soundOwner.ts'
import { useVoicemailStore } from '#ui/calls/engine/voicemail/voicemailStore.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { tellOtherTabs } from '#ui/foundation/system/otherTabs.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { pinia } from '#ui/state/pinia.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { addModule, dispatch, store } from '#ui/state/store.ts'

addModule('callhistory', callhistory)
addModule('callmanager', callmanager)
addModule('conferencing', conferencing)

registerEngine('callHistory', { create: (link) => new CallHistoryModule(link) })
registerEngine('callManager', callManager)
registerEngine('callPopup', new CallPopup())
registerEngine('conferencing', conferences)
registerEngine('headset', headsetIntegration)
registerEngine('mediaManager', mediaManager)
registerEngine('softphone', softphone)
registerEngine('voicemail', useVoicemailStore(pinia))

onEnd('link', () => headsetIntegration.unsubscribeFromHeadsetEvents())
onEnd('link', () => softphone.forceTeardown())

mediaManager.watchDevices()
watchCallKeys()
tellOtherTabs('call', () => store.state.callmanager.callSessions.some(({ sip_session }) => sip_session))
watchSoundOwner()
watchTransferTargets()
emitter.on('missed-calls-notification', () => void dispatch('callhistory/loadLocalMissedCallsCount'))
