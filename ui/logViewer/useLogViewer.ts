// The state of one log viewer: which entries it holds, and which of them it lists.
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { LogLevel, type LogEntry } from '#ui/foundation/log/entries.ts'
import type { CategoryChoice, LogSource, Viewer } from '#ui/logViewer/logSources.ts'

const MAX_VIEWER_ENTRIES = 2000

const usualLevels = (isVerbose: boolean): LogLevel[] =>
  isVerbose
    ? [LogLevel.ERROR, LogLevel.WARN, LogLevel.INFO, LogLevel.DEBUG]
    : [LogLevel.ERROR, LogLevel.WARN, LogLevel.INFO]

export function useLogViewer(source: LogSource) {
  const entries = shallowRef<readonly LogEntry[]>([])
  const category = ref<CategoryChoice>('')
  const search = ref('')
  const isVerbose = ref(source.isVerbose)
  const levels = ref(usualLevels(source.isVerbose))

  const listed = computed(() => {
    const text = search.value.toLowerCase()
    return entries.value.filter(
      (entry) =>
        (!category.value || entry.category === category.value) &&
        levels.value.includes(entry.level) &&
        entry.message.toLowerCase().includes(text),
    )
  })

  function chooseLevels(chosen: LogLevel[]): void {
    levels.value = chosen
    source.levelsChosen(chosen)
  }

  const viewer: Viewer = {
    get category() {
      return category.value
    },
    replace(all) {
      entries.value = all
    },
    append(entry) {
      entries.value = [...entries.value, entry].slice(-MAX_VIEWER_ENTRIES)
    },
    /** Who switches the details on wants to see them, whatever was chosen before. */
    showVerbose(verbose) {
      if (verbose === isVerbose.value) return
      isVerbose.value = verbose
      chooseLevels(usualLevels(verbose))
    },
    showLevels(chosen) {
      levels.value = chosen
    },
    showCategory(chosen) {
      category.value = chosen
    },
  }

  source.levelsChosen(levels.value)
  source.categoryChosen(category.value)
  onScopeDispose(source.follow(viewer))

  const toggleLevel = (level: LogLevel) => {
    const others = levels.value.filter((active) => active !== level)
    chooseLevels(others.length < levels.value.length ? others : [...others, level])
  }
  const toggleVerbose = () => {
    viewer.showVerbose(!isVerbose.value)
    source.verboseChosen(isVerbose.value)
  }
  const chooseCategory = (chosen: CategoryChoice) => {
    category.value = chosen
    source.categoryChosen(chosen)
  }
  const clear = () => source.clear(category.value)

  return { listed, category, search, isVerbose, levels, toggleLevel, toggleVerbose, chooseCategory, clear }
}
