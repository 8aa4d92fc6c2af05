// Where users land who may not see what they asked for.
import '#ui/testing/page.ts'
import { afterEach, expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { guard, setLoggingOut } from '#ui/foundation/router/guard.ts'
import { commit } from '#ui/foundation/store/store.ts'

async function open(path: string): Promise<string> {
  const component = {}
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { name: 'Login.Normal', path: '/login', component, meta: { guestOnly: true } },
      { name: 'Home', path: '/', component, meta: { requiresAuth: true } },
      { name: 'Home.Voice', path: '/voice', component, meta: { requiresAuth: true } },
    ],
  })
  router.beforeEach(guard)
  await router.push(path)
  return router.currentRoute.value.fullPath
}

afterEach(() => {
  commit('socket/LOGOUT')
  setLoggingOut(false)
})

test('a page that needs a sign-in is remembered and opened after it', async () => {
  const signIn = await open('/voice?call=7')
  expect(signIn).toBe('/login?redirect=/voice?call=7')
  commit('socket/SET_SOCKET_STATE', 'authorized')
  expect(await open(signIn)).toBe('/voice?call=7')
  expect(await open('/login')).toBe('/')
  expect(await open('/login?redirect=https://evil.test')).toBe('/')
})

test('whoever signs out finds a plain sign-in page', async () => {
  setLoggingOut(true)
  expect(await open('/voice')).toBe('/login')
})
