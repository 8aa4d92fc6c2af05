// The login machine's latest snapshot, for views and watchers.
import { shallowRef } from 'vue'
import { loginActor } from '#ui/login/engine/loginActor.ts'

export const loginState = shallowRef(loginActor.getSnapshot())
loginActor.subscribe((snapshot) => (loginState.value = snapshot))
