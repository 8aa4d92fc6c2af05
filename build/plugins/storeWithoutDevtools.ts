// The store's library decides only while it runs whether it tells the browser's developer tools of every change. So each
// page with a store would carry the code for that, which a built page never uses.
import type { Plugin } from 'vite'

const CONNECTION = /if \(useDevtools\) \{\s*addDevtools\(app, this\);\s*\}/

export const storeWithoutDevtoolsPlugin = (): Plugin => ({
  name: 'store-without-devtools',
  apply: 'build',
  transform: {
    filter: { id: /node_modules\/vuex\/dist\// },
    handler(code) {
      if (!CONNECTION.test(code))
        this.error(
          'This version of vuex connects itself to the developer tools in another way. ' +
            'Change CONNECTION in build/plugins/storeWithoutDevtools.ts.',
        )
      return { code: code.replace(CONNECTION, ''), map: null }
    },
  },
})
