// The screens that `npm run screenshots` can show. Each file in `screens/` gives those of one area as its default export.
import { globSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import type { Stage } from '#e2e/stage.ts'

/** Reaches a screen on a fresh stage, in English, and gives the page that shows it. Its look is changed afterwards. */
export type Screen = (stage: Stage) => Promise<Page>

export type Screens = Record<string, Screen>

export async function loadScreens(): Promise<Screens> {
  const files = globSync(join(import.meta.dirname, 'screens/*.ts')).sort()
  const areas = await Promise.all(
    files.map((file) => import(pathToFileURL(file).href) as Promise<{ default: Screens }>),
  )
  return Object.fromEntries(areas.flatMap((area) => Object.entries(area.default)))
}
