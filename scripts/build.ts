// Builds the program into dist/: the pages once, the host and its preload scripts twice, for Electron and for electron-local.
import { cpSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { build, type InlineConfig } from 'vite'

const root = join(import.meta.dirname, '..')

/** One file of the host's side, with everything it needs inside but Node's own modules and what `electron` stays to be. */
function hostFile(entry: string, out: string, format: 'es' | 'cjs', electron: string | null): InlineConfig {
  return {
    configFile: false,
    root,
    logLevel: 'warn',
    resolve: { alias: electron ? { electron: join(root, electron) } : {} },
    ssr: { noExternal: true, external: ['electron'] },
    build: {
      ssr: join(root, entry),
      outDir: join(root, 'dist', out.slice(0, out.lastIndexOf('/'))),
      emptyOutDir: false,
      target: 'node24',
      minify: false,
      rolldownOptions: {
        external: electron ? [] : ['electron'],
        output: { format, entryFileNames: out.slice(out.lastIndexOf('/') + 1), codeSplitting: false },
      },
    },
  }
}

const preloads = ['desktop', 'customWindow']

export async function buildHost(): Promise<void> {
  rmSync(join(root, 'dist/electron'), { recursive: true, force: true })
  rmSync(join(root, 'dist/local'), { recursive: true, force: true })
  await Promise.all([
    build(hostFile('host/main/index.ts', 'electron/main.js', 'es', null)),
    build(hostFile('host/main/index.ts', 'local/main.js', 'es', 'electron-local/index.ts')),
    ...preloads.flatMap((name) => [
      build(hostFile(`host/bridge/${name}.ts`, `electron/bridge/${name}.cjs`, 'cjs', null)),
      build(
        hostFile(`host/bridge/${name}.ts`, `local/bridge/${name}.cjs`, 'cjs', 'electron-local/renderer.ts'),
      ),
    ]),
  ])
  for (const edition of ['electron', 'local'])
    cpSync(join(root, 'translations'), join(root, 'dist', edition, 'translations'), { recursive: true })
}

export async function buildPages(mode: 'production' | 'development' = 'production'): Promise<void> {
  await build({ configFile: join(root, 'vite.config.ts'), mode, logLevel: 'warn' })
}

if (import.meta.main) await Promise.all([buildPages(), buildHost()])
