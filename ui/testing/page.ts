// What a page finds in its browser, for tests that run on Node. Import it before the code that needs it.

export {}

function makeStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'> {
  const stored = new Map<string, string>()
  return {
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => void stored.set(key, value),
    removeItem: (key) => void stored.delete(key),
    clear: () => stored.clear(),
  }
}

const page = new EventTarget()

/** Tests that run with happy-dom have a better one. */
const isMissing = !('document' in globalThis)

if (isMissing)
  Object.assign(globalThis, {
    addEventListener: page.addEventListener.bind(page),
    removeEventListener: page.removeEventListener.bind(page),
    dispatchEvent: page.dispatchEvent.bind(page),
    localStorage: makeStorage(),
    sessionStorage: makeStorage(),
    location: new URL('https://pbx.larkfield.test:8443/login'),
  })
