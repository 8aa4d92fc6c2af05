// Finds an icon by its name. The first screen brings its few icons along; all others come in one file after it.
import { shallowRef, type Component } from 'vue'
import { logger } from '#ui/foundation/logger.ts'
import * as firstIcons from '#ui/kit/icons/firstIcons.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'

const loaded = shallowRef<Partial<Record<IconName, Component>>>(firstIcons)
let loading: Promise<void> | undefined

/** Loads all icons once. After a failure, the next icon that is missing starts another attempt. */
export function loadIcons(): Promise<void> {
  return (loading ??= import('#ui/kit/icons/icons.ts').then(
    (icons) => {
      loaded.value = { ...firstIcons, ...icons }
    },
    (error: unknown) => {
      loading = undefined
      logger.system.warn('The icons could not be loaded', { error })
    },
  ))
}

/** Returns nothing while the icon is on its way. Whoever asked is drawn again when it has come. */
export function findIcon(name: IconName): Component | undefined {
  const icon = loaded.value[name]
  if (!icon) void loadIcons()
  return icon
}
