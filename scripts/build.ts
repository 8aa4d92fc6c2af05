// Builds the program into dist/: the pages once, the host and its preload scripts twice, for Electron and for electron-local.
import { createHash } from 'node:crypto'
import { cpSync, existsSync, globSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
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
    for (const folder of ['translations', 'resources'])
      cpSync(join(root, folder), join(root, 'dist', edition, folder), { recursive: true })
}

export async function buildPages(mode: 'production' | 'development' = 'production'): Promise<void> {
  await build({ configFile: join(root, 'vite.config.ts'), mode, logLevel: 'warn' })
}

export async function buildAll(): Promise<void> {
  await Promise.all([buildPages(), buildHost()])
  writeFileSync(join(root, 'dist/.sources'), sources())
}

/** For those who start the program: builds only when a source is newer than what lies in dist/. */
export async function buildIfChanged(): Promise<void> {
  const mark = join(root, 'dist/.sources')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === sources()) return
  console.log('Building …')
  await buildAll()
}

function sources(): string {
  const digest = createHash('sha256')
  const files = globSync(
    ['{host,ui,electron-local,locales,translations,resources}/**', 'package-lock.json', '*.config.ts'],
    { cwd: root },
  )
  for (const file of files.sort()) {
    const { mtimeMs, size } = statSync(join(root, file))
    digest.update(`${file} ${mtimeMs} ${size}\n`)
  }
  return digest.digest('hex')
}

if (import.meta.main) await buildAll()
