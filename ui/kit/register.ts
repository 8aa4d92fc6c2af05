// Makes the kit known on a page: its members by their names, `<BaseButton>` or `<base-button>`, and its directives.
import { defineAsyncComponent, type App, type Component } from 'vue'
import { guardDoubleClicks } from '#ui/kit/keys/doubleClick.ts'
import { watchUser } from '#ui/kit/keys/user.ts'
import { vOneTooltip } from '#ui/kit/tooltips/vOneTooltip.ts'
import { vTitle } from '#ui/kit/tooltips/vTitle.ts'
import { vVisible } from '#ui/kit/vVisible.ts'

/** Each is loaded when a screen first shows it. */
const members = import.meta.glob<Component>('./*/Base*.vue', { import: 'default' })

/** To be called once for each page, before it is mounted. */
export function register(app: App): void {
  for (const [file, load] of Object.entries(members))
    app.component(file.slice(file.lastIndexOf('/') + 1, -'.vue'.length), defineAsyncComponent(load))
  app.component(
    'MultiSelect',
    defineAsyncComponent(() => import('#ui/kit/fields/MultiSelect.vue')),
  )
  watchUser()
  guardDoubleClicks()
  app.directive('tooltip', vOneTooltip).directive('title', vTitle).directive('visible', vVisible)
}
