// What a new version of the store's library does to the build.
import { build } from 'vite'
import { expect, test } from 'vitest'
import { storeWithoutDevtoolsPlugin } from './storeWithoutDevtools.ts'

const entry = '/node_modules/vuex/dist/vuex.js'

const buildWith = (library: string) =>
  build({
    configFile: false,
    logLevel: 'silent',
    build: { write: false, rolldownOptions: { input: entry } },
    plugins: [{ name: 'library', resolveId: (id) => id, load: () => library }, storeWithoutDevtoolsPlugin()],
  })

test('a library that has changed ends the build, in place of coming with its developer tools', async () => {
  await buildWith('if (useDevtools) { addDevtools(app, this); }')
  await expect(buildWith('if (isWatched) { addDevtools(app, this); }')).rejects.toThrow(
    'This version of vuex',
  )
})
