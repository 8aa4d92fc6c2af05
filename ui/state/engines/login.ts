// What the session needs of the machine that leads through the sign-in.
import type { LoginContext, LoginEvent, LoginState } from '#ui/login/engine/loginEvents.ts'

/** `loginActor`, as far as the session drives it. */
export interface LoginMachine {
  send(event: LoginEvent): void
  getSnapshot(): { value: LoginState; context: LoginContext }
}
