// Mounts a component for a test that has a DOM, as a page would, and takes it away after the test.
import { createApp, h, type Component } from 'vue'
import { onTestFinished, vi } from 'vitest'

export function mount(component: Component, props: Record<string, unknown> = {}, slot?: string) {
  const app = createApp({ render: () => h(component, props, slot === undefined ? undefined : () => slot) })
  const root = document.createElement('div')
  document.body.append(root)
  app.mount(root)
  let isMounted = true
  const unmount = () => {
    if (isMounted) app.unmount()
    isMounted = false
    root.remove()
  }
  onTestFinished(unmount)
  return { root, unmount }
}

/** Vue keeps a click from what has come with it: from all that is as old as the click, to the millisecond. */
export async function untilClickable(): Promise<void> {
  const shown = Date.now()
  await vi.waitUntil(() => Date.now() > shown, { interval: 1 })
}

export function press(target: EventTarget, key: string, init: KeyboardEventInit = {}): KeyboardEvent {
  const event = new KeyboardEvent('keydown', {
    key,
    bubbles: true,
    cancelable: true,
    composed: true,
    ...init,
  })
  target.dispatchEvent(event)
  return event
}
