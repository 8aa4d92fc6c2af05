// @vitest-environment happy-dom
// What becomes of the tables' pop-overs when a page of the book takes the tables' place.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import Contacts from '#ui/contacts/page/Contacts.vue'
import { RouteNames } from '#ui/state/routes/routeNames.ts'

const floating = () => document.querySelector('.floating-box')

test.each(['.filter', '.dropdown-button'])(
  'what %s has opened above a table goes when a file is to be chosen, though the table stays',
  async (opener) => {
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

    const button = await vi.waitUntil(() => root.querySelector<HTMLElement>(opener))
    button.click()
    await vi.waitFor(() => expect(floating()).not.toBeNull())
    await router.push('/import')
    await vi.waitFor(() => expect(floating()).toBeNull())
    expect(root.contains(button)).toBe(true)
  },
)
