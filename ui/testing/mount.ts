// Mounts a component for a test that has a DOM, as a page would, and takes it away after the test.
import { createApp, h, type Component } from 'vue'
import { onTestFinished } from 'vitest'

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
