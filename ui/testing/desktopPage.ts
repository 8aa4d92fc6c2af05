// As page.ts, for code that runs in the desktop program: there is a host, which listens and says nothing.
import '#ui/testing/page.ts'

const host: object = new Proxy({}, { get: () => () => undefined })

Object.assign(globalThis, { desktopAPI: host })
