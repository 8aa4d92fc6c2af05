// Notes in dist/weights.json what each built page loads before it starts; `e2e/pages/weights.test.ts` holds the limits.
import { mkdirSync, writeFileSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Plugin, Rolldown } from 'vite'

interface LoadedScript {
  file: string
  compressedBytes: number
  /** The paths of the modules in it, from the project's root. */
  sources: string[]
}

/** By the page's file name. */
export type PageWeights = Record<string, LoadedScript[]>

const root = join(import.meta.dirname, '..')
export const weightsFile = join(root, 'dist/weights.json')

export const pageWeights = (): Plugin => ({
  name: 'page-weights',
  apply: (_, { command, mode }) => command === 'build' && mode === 'production',
  writeBundle(_, bundle) {
    const chunks = Object.values(bundle).filter((output) => output.type === 'chunk')
    const weights: PageWeights = {}
    for (const entry of chunks.filter(({ isEntry }) => isEntry)) {
      const loaded = new Set([entry])
      for (const { imports } of loaded)
        for (const chunk of chunks) if (imports.includes(chunk.fileName)) loaded.add(chunk)
      weights[basename(entry.facadeModuleId ?? entry.name)] = [...loaded].map(weigh)
    }
    mkdirSync(dirname(weightsFile), { recursive: true })
    writeFileSync(weightsFile, JSON.stringify(weights, null, 1))
  },
})

const weigh = ({ fileName, code, moduleIds }: Rolldown.OutputChunk): LoadedScript => ({
  file: fileName,
  compressedBytes: gzipSync(code).length,
  sources: moduleIds.map((id) => relative(root, id.replace('\0', '')).replaceAll('\\', '/')),
})
