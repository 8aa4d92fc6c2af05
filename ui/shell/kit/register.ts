// Makes the kit's members known on a page by their names: `<BaseButton>` or `<base-button>`.
import type { App, Component } from 'vue'

const members = import.meta.glob<Component>('./Base*.vue', { eager: true, import: 'default' })

/** Once for each page, before it is mounted. */
export function register(app: App): void {
  for (const [file, member] of Object.entries(members))
    app.component(file.slice('./'.length, -'.vue'.length), member)
}
