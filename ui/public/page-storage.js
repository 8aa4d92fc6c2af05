// A browser that may store nothing throws at the mere mention of a page's storage: in its place comes one that lasts as
// long as the page.
{
  const methods = {
    getItem(key) {
      return Object.hasOwn(this, key) ? this[key] : null
    },
    setItem(key, value) {
      this[key] = String(value)
    },
    removeItem(key) {
      delete this[key]
    },
  }
  for (const name of ['localStorage', 'sessionStorage'])
    try {
      void globalThis[name]
    } catch {
      Object.defineProperty(globalThis, name, { value: Object.create(methods) })
    }
}
