// The screens that this program has. A new one is a line here; its place in the tree gives it its address.
import type { RouteComponent } from 'vue-router'
import type { RouteConstant } from '#ui/foundation/router/routeNames.ts'
import AuthForm from '#ui/session/login/AuthForm.vue'
import LoginPage from '#ui/session/login/LoginPage.vue'

/** A component, or a function that loads it when somebody goes there. */
export type Screen = RouteComponent | (() => Promise<RouteComponent>)

export const screens: Partial<Record<RouteConstant, Screen>> = {
  LOGIN: LoginPage,
  LOGIN_NORMAL: AuthForm,
  HOME: () => import('#ui/shell/Home.vue'),
  HELP_LOGS: () => import('#ui/foundation/logViewer/LogViewer.vue'),
}
