// The few engines that work before anybody has signed in. All others are in sessionEngines.ts.
import { registerEngine, setEngineLoader } from '#ui/state/engines/engines.ts'
import { branding } from '#ui/about/engine/branding.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { processSsoLoginParams } from '#ui/login/engine/singleSignOn.ts'

registerEngine('branding', branding)
registerEngine('login', loginActor)
registerEngine('singleSignOn', { processSsoLoginParams })
setEngineLoader(() => import('#ui/app/sessionEngines.ts'))
