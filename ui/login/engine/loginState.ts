// The login machine's latest snapshot, for views and watchers, and that of what it does while it rests.
import { shallowRef, watch } from 'vue'
import { loginActor } from '#ui/login/engine/loginActor.ts'

export const loginState = shallowRef(loginActor.getSnapshot())
loginActor.subscribe((snapshot) => (loginState.value = snapshot))

const unattended = () => loginState.value.children.unattended
/** Undefined while somebody signs in or is signed in. */
export const unattendedState = shallowRef(unattended()?.getSnapshot())
watch(
  unattended,
  (actor, _, onCleanup) => {
    unattendedState.value = actor?.getSnapshot()
    const changes = actor?.subscribe((snapshot) => (unattendedState.value = snapshot))
    onCleanup(() => changes?.unsubscribe())
  },
  { flush: 'sync', immediate: true },
)
