// Puts what the PDF renderer fetches by name beside the pages: character maps, the standard fonts and picture decoders.
import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const library = join(import.meta.dirname, '../../node_modules/pdfjs-dist')
const patterns = ['cmaps/*', 'standard_fonts/*', 'wasm/{jbig2,openjpeg,qcms_bg}.wasm']

export function pdfRendererAssetsPlugin(): Plugin {
  const names = globSync(patterns, { cwd: library }).map((name) => name.replaceAll('\\', '/'))
  const read = (name: string) => readFileSync(join(library, name))
  return {
    name: 'pdf-renderer-assets',
    configureServer({ middlewares }) {
      middlewares.use((request, response, next) => {
        const name = request.url?.slice(1) ?? ''
        if (names.includes(name)) response.end(read(name))
        else next()
      })
    },
    generateBundle() {
      for (const fileName of names) this.emitFile({ type: 'asset', fileName, source: read(fileName) })
    },
  }
}
