// What a page finds in its browser, for tests that run on Node. Import it before the code that needs it.

export {}

/** As in a browser, what is stored are the object's own properties. */
class PageStorage {
  readonly [key: string]: unknown
  getItem(key: string): string | null {
    return Object.hasOwn(this, key) ? String(this[key]) : null
  }
  setItem(key: string, value: string): void {
    Object.assign(this, { [key]: value })
  }
  removeItem(key: string): void {
    Reflect.deleteProperty(this, key)
  }
  clear(): void {
    for (const key of Object.keys(this)) this.removeItem(key)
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
    localStorage: new PageStorage(),
    sessionStorage: new PageStorage(),
    location: new URL('https://pbx.larkfield.test:8443/login'),
  })

// Neither Node nor happy-dom knows whether somebody has just clicked.
if (!('userActivation' in navigator))
  Object.defineProperty(navigator, 'userActivation', { get: () => ({ isActive: true }), configurable: true })

/** The only page there is gets every lock at once. Node's own are shared with the tests that run beside this one. */
const locks = {
  request: (...given: unknown[]) => Promise.resolve((given.at(-1) as () => unknown)()),
  query: () => Promise.resolve({}),
}
Object.defineProperty(navigator, 'locks', { value: locks, configurable: true })
