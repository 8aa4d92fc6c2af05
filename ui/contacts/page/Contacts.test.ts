// @vitest-environment happy-dom
// What the page of the tables shows before the colleagues are known, and what becomes of the tables' pop-overs when a
// page of the book takes their place.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import Contacts from '#ui/contacts/page/Contacts.vue'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { commit } from '#ui/state/store.ts'

/**
 * Mounts the page of the tables by itself, with a router whose two routes render nothing, and
 * looks at its text and at the box that floats over it. Since no route decides whether the page is
 * mounted, going to the import changes the route and leaves the tables standing.
 */
const floating = () => document.querySelector('.floating-box')

async function openTables() {
  // Gives the document a fonts object that is ready at once, so that code waiting for the fonts
  // goes on.
  Object.assign(document, { fonts: { ready: Promise.resolve() } })
  const component = { render: () => null }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', name: RouteNames.HOME_CONTACTS, component },
      { path: '/import', name: RouteNames.UPLOAD_CSV, component },
    ],
  })
  await router.push('/')
  const root = document.createElement('div')
  document.body.append(root)
  const app = createApp(Contacts).use(router)
  app.mount(root)
  onTestFinished(() => {
    app.unmount()
    root.remove()
  })
  await vi.waitUntil(() => root.querySelector('.data-table'))
  return { root, router }
}

test('nobody is said to be missing before the colleagues have arrived', async () => {
  const { root } = await openTables()
  expect(root.textContent).not.toContain('No contacts found')
  // An empty directory that has arrived differs from none at all: only now may the table say that
  // nobody was found.
  commit('SET_CONTACTS', [])
  await vi.waitFor(() => expect(root.textContent).toContain('No contacts found'))
})

test.each(['.filter', '.dropdown-button'])(
  'what %s has opened above a table goes when a file is to be chosen, though the table stays',
  async (opener) => {
    const { root, router } = await openTables()
    const button = root.querySelector<HTMLElement>(opener)!
    button.click()
    await vi.waitFor(() => expect(floating()).not.toBeNull())
    await router.push('/import')
    await vi.waitFor(() => expect(floating()).toBeNull())
    // The button is still there, so the box was closed by the change of route and not by the table
    // going away.
    expect(root.contains(button)).toBe(true)
  },
)
