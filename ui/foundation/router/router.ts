// The main window's router: which screen each address shows. Who may see it is the guard's.
import { watch } from 'vue'
import { createRouter, createWebHistory } from 'vue-router'
import { guard, setLoggingOut } from '#ui/foundation/router/guard.ts'
import { bindRouter } from '#ui/foundation/router/navigation.ts'
import { HOMEPAGE, RouteNames, placePath } from '#ui/foundation/router/routeNames.ts'
import { createRoutes } from '#ui/foundation/router/routes.ts'
import { routeTree } from '#ui/foundation/router/routeTree.ts'
import { screens } from '#ui/foundation/router/screens.ts'
import { store } from '#ui/foundation/store/store.ts'

export const router = createRouter({
  history: createWebHistory(),
  routes: [
    ...createRoutes(routeTree, screens),
    { name: RouteNames.NOT_FOUND, path: placePath('NOT_FOUND'), redirect: { ...HOMEPAGE, params: {} } },
  ],
})

bindRouter(router)
router.beforeEach(guard)

// A sign-in leads on to the page that was asked for before it. At the end of a session the guard is asked again about
// the page that is open.
watch(
  () => store.getters.isUserAuthenticated,
  async (isSignedIn) => {
    const { path, query, meta } = router.currentRoute.value
    const { redirect } = query
    if (!isSignedIn) await router.replace({ path, query, force: true })
    else if (meta.guestOnly)
      await router.replace(typeof redirect === 'string' && redirect.startsWith('/') ? redirect : HOMEPAGE)
    setLoggingOut(false)
  },
)
