// What a page finds in its browser, for tests that run on Node. Import it before the code that needs it.

export {}

const stored = new Map<string, string>()

const localStorage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'> = {
  getItem: (key) => stored.get(key) ?? null,
  setItem: (key, value) => void stored.set(key, value),
  removeItem: (key) => void stored.delete(key),
  clear: () => stored.clear(),
}

Object.assign(globalThis, {
  localStorage,
  location: new URL('https://pbx.larkfield.test:8443/login'),
})
