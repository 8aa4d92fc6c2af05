// The login machine's latest snapshot, for views and watchers, and that of what it does while it rests.
import { shallowRef, watch } from 'vue'
import { loginActor } from '#ui/login/engine/loginActor.ts'

export const loginState = shallowRef(loginActor.getSnapshot())
loginActor.subscribe((snapshot) => (loginState.value = snapshot))

const automaticSignIn = () => loginState.value.children.automaticSignIn
/** The state of the automatic sign-in; undefined while somebody signs in or is signed in. */
export const automaticSignInState = shallowRef(automaticSignIn()?.getSnapshot())
watch(
  automaticSignIn,
  (actor, _, onCleanup) => {
    automaticSignInState.value = actor?.getSnapshot()
    const changes = actor?.subscribe((snapshot) => (automaticSignInState.value = snapshot))
    onCleanup(() => changes?.unsubscribe())
  },
  { flush: 'sync', immediate: true },
)
