// Where a log viewer gets its entries: from the log of its own page, or in its own window from the host, which collects
// those of all pages.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import {
  LOG_CATEGORIES,
  LOG_LEVEL_LABELS,
  LogLevel,
  type LogCategoryName,
  type LogEntry,
} from '#ui/foundation/log/entries.ts'
import { logger } from '#ui/foundation/logger.ts'

/** Empty for all. */
export type CategoryChoice = LogCategoryName | ''

/** What a source tells the viewer. */
export interface Viewer {
  readonly category: CategoryChoice
  replace(entries: readonly LogEntry[]): void
  append(entry: LogEntry): void
  showVerbose(isVerbose: boolean): void
  showLevels(levels: LogLevel[]): void
  showCategory(category: CategoryChoice): void
}

/** What the viewer tells its source. */
export interface LogSource {
  readonly isVerbose: boolean
  /** The answer ends it. */
  follow(viewer: Viewer): () => void
  verboseChosen(isVerbose: boolean): void
  levelsChosen(levels: readonly LogLevel[]): void
  categoryChosen(category: CategoryChoice): void
  clear(category: CategoryChoice): void
}

const end = (offs: (() => void)[]) => () => offs.forEach((off) => off())

/** In the main window. The host hears what is chosen here, so that its own window opens with the same choice. */
export function pageLog(): LogSource {
  let viewer: Viewer | undefined
  const load = () => viewer?.replace(logger.getEntries(viewer.category || undefined))

  return {
    isVerbose: logger.isVerbose(),
    follow(followed) {
      viewer = followed
      load()
      const offs = [
        logger.subscribe((entry) => {
          if (!followed.category || entry.category === followed.category) followed.append(entry)
        }),
      ]
      if (desktopAPI)
        offs.push(
          desktopAPI.onLogCleared(() => followed.replace([])),
          desktopAPI.onLogSetVerbose((isVerbose) => followed.showVerbose(isVerbose)),
        )
      return end(offs)
    },
    verboseChosen(isVerbose) {
      logger.setMinLevel(isVerbose ? LogLevel.DEBUG : LogLevel.INFO)
      desktopAPI?.setLogVerbose(isVerbose)
    },
    levelsChosen: (levels) => desktopAPI?.syncLogLevels([...levels]),
    categoryChosen(category) {
      load()
      desktopAPI?.syncLogCategory(category)
    },
    clear(category) {
      logger.clear(category || undefined)
      load()
      // The host empties the logs of all windows; one category alone is this page's own matter.
      if (!category) desktopAPI?.clearLogs()
    },
  }
}

const isLevel = (level: number): level is LogLevel => level in LOG_LEVEL_LABELS
const isCategory = (category: string): category is LogCategoryName =>
  (LOG_CATEGORIES as readonly string[]).includes(category)

/** In the log viewer's own window. */
export function hostLog(): LogSource {
  return {
    isVerbose: false,
    follow(viewer) {
      if (!desktopAPI) return () => undefined
      const host = desktopAPI
      // What is streamed before the collected entries have arrived is among them.
      let isLoaded = false
      void host.getLogEntries().then((entries) => {
        viewer.replace(entries)
        isLoaded = true
      })
      void Promise.all([host.getLogVerbose(), host.getLogLevels(), host.getLogCategory()]).then(
        ([isVerbose, levels, category]) => {
          viewer.showVerbose(isVerbose)
          if (levels) viewer.showLevels(levels.filter(isLevel))
          viewer.showCategory(isCategory(category) ? category : '')
        },
      )
      return end([
        host.onLogEntryStreamed((entry) => {
          if (isLoaded) viewer.append(entry)
        }),
        host.onLogCleared(() => viewer.replace([])),
        host.onLogSetVerbose((isVerbose) => viewer.showVerbose(isVerbose)),
      ])
    },
    verboseChosen: (isVerbose) => desktopAPI?.setLogVerbose(isVerbose),
    levelsChosen: () => undefined,
    categoryChosen: () => undefined,
    clear: () => desktopAPI?.clearLogs(),
  }
}
