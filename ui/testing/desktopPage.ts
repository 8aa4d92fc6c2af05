// As page.ts, for code that runs in the desktop program: there is a host, which listens and says nothing
// but what a test gives it with `Object.assign(desktopAPI, …)`.
import '#ui/testing/page.ts'

const host = new Proxy<Record<string, unknown>>(
  {},
  { get: (given, name: string) => given[name] ?? (() => undefined) },
)

Object.assign(globalThis, { desktopAPI: host })
