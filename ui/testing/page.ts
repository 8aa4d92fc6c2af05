// What a page finds in its browser, for tests that run on Node. Import it before the code that needs it.

export {}

const stored = new Map<string, string>()

const localStorage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'> = {
  getItem: (key) => stored.get(key) ?? null,
  setItem: (key, value) => void stored.set(key, value),
  removeItem: (key) => void stored.delete(key),
  clear: () => stored.clear(),
}

const page = new EventTarget()

/** Tests that run with happy-dom have a better one. */
const isMissing = !('document' in globalThis)

if (isMissing)
  Object.assign(globalThis, {
    addEventListener: page.addEventListener.bind(page),
    removeEventListener: page.removeEventListener.bind(page),
    dispatchEvent: page.dispatchEvent.bind(page),
    localStorage,
    location: new URL('https://pbx.larkfield.test:8443/login'),
  })
