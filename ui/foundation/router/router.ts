// The router: which screen each address shows. Who may see it is the guard's.
import { watch } from 'vue'
import { createRouter, createWebHistory } from 'vue-router'
import { guard, setLoggingOut } from '#ui/foundation/router/guard.ts'
import { RouteNames, routePaths } from '#ui/foundation/router/routeNames.ts'
import { store } from '#ui/foundation/store/store.ts'
import AuthForm from '#ui/session/login/AuthForm.vue'
import LoginPage from '#ui/session/login/LoginPage.vue'

export const router = createRouter({
  history: createWebHistory(),
  routes: [
    {
      path: routePaths['Login'],
      component: LoginPage,
      meta: { guestOnly: true },
      children: [{ name: RouteNames.LOGIN_NORMAL, path: '', component: AuthForm }],
    },
    {
      name: RouteNames.HOME,
      path: routePaths['Home'],
      component: () => import('#ui/shell/Home.vue'),
      meta: { requiresAuth: true },
    },
    { name: RouteNames.NOT_FOUND, path: routePaths['NotFound'], redirect: routePaths['Home'] },
  ],
})

router.beforeEach(guard)

// A sign-in or the end of a session sends the user on: the guard is asked again about the page that is open.
watch(
  () => store.getters.isUserAuthenticated,
  async () => {
    const { path, query } = router.currentRoute.value
    await router.replace({ path, query, force: true })
    setLoggingOut(false)
  },
)
