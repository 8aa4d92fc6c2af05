// The store's library decides only while it runs whether it tells the browser's developer tools of every change. So each
// page with a store would carry the code for that, which a built page never uses.
import type { Plugin } from 'vite'

const CONNECTION = /if \(useDevtools\) \{\s*addDevtools\(app, this\);\s*\}/

export const storeWithoutDevtoolsPlugin = (): Plugin => ({
  name: 'store-without-devtools',
  apply: 'build',
  transform: {
    filter: { id: /node_modules\/vuex\//, code: CONNECTION },
    handler: (code) => ({ code: code.replace(CONNECTION, ''), map: null }),
  },
})
