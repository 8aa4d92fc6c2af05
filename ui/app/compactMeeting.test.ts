// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { createApp, reactive, type ComputedRef } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useCompactMeeting } from '#ui/app/compactMeeting.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'

test('the panel shows on every screen but the own one of the meeting, also if that has not opened', async () => {
  const session = reactive({ isInMeeting: false })
  registerEngine('meetingSession', session as never)
  const screen = { render: () => null }
  const live = Promise.withResolvers<typeof screen>()
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/chat', component: screen },
      { path: '/sms', component: screen },
      { path: '/live', name: RouteNames.MEETING_LIVE, component: () => live.promise },
    ],
  })
  await router.push('/chat')
  let panel: ComputedRef<boolean> | undefined
  createApp({ setup: () => ((panel = useCompactMeeting()), screen.render) })
    .use(router)
    .mount(document.createElement('div'))

  session.isInMeeting = true
  const opening = router.push('/live')
  expect(panel?.value).toBe(false)
  // The user presses the tab on which they are.
  await router.push('/chat')
  live.resolve(screen)
  await opening
  expect(panel?.value).toBe(true)
  await router.push('/live')
  expect(panel?.value).toBe(false)
  await router.push('/sms')
  expect(panel?.value).toBe(true)
  session.isInMeeting = false
  expect(panel?.value).toBe(false)
})
