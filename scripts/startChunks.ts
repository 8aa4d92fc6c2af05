// Which modules the bundler puts together. What pages need at their start goes into one file for each set of pages:
// so a page waits for few files, and none of them holds what only another page or a later screen needs.
import { basename } from 'node:path'
import type { Rolldown } from 'vite'

const isPage = (id: string) => id.endsWith('.html')

/** Null leaves the module to the bundler. */
export function startChunkOf(id: string, bundle: Rolldown.ChunkingContext): string | null {
  const importersOf = (module: string) => bundle.getModuleInfo(module)?.importers ?? []
  const loadersOf = (module: string) => bundle.getModuleInfo(module)?.dynamicImporters ?? []
  // The script that a page names runs last, in the page's own file.
  if (isPage(id) || (id.endsWith('.ts') && importersOf(id).some(isPage))) return null
  const atStart = pagesAbove(id, importersOf)
  if (!atStart) return null
  // A page that loads one of these later must not get another page's modules with it.
  const ever = pagesAbove(id, (module) => [...importersOf(module), ...loadersOf(module)])
  return `start~${atStart}~${ever}`
}

function pagesAbove(id: string, parentsOf: (id: string) => string[]): string {
  const above = new Set([id])
  for (const module of above) for (const parent of parentsOf(module)) above.add(parent)
  const pages = [...above].filter(isPage).map((page) => basename(page, '.html'))
  return pages.sort().join('+')
}
