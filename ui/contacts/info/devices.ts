// The programs that are signed in for an extension.
import { computed } from 'vue'
import type { IconName } from '#ui/kit/icons/icons.ts'
import { store } from '#ui/state/store.ts'

/** The kinds of programs. Their names are the same in every language. */
const clientTypes = new Map<string, { word: string; icon: IconName }>([
  ['varnok2', { word: 'Desktop', icon: 'monitor' }],
  ['varnok_web', { word: 'Web', icon: 'globe' }],
  ['varnok_android', { word: 'Android', icon: 'smartphone' }],
  ['varnok_ios', { word: 'iOS', icon: 'smartphone' }],
])

/** The programs by extension, since a table asks for those of each of its rows. */
const clientsByExtension = computed(() => Map.groupBy(store.state.cvproxyClients, ({ username }) => username))

export function devicesOf(extension: string): { label: string; icon?: IconName }[] {
  return (clientsByExtension.value.get(extension) ?? []).map(({ client_type = '', client_name }) => {
    const type = clientTypes.get(client_type)
    const word = type?.word ?? 'Generic'
    return { label: client_name ? `${word} (${client_name})` : word, icon: type?.icon }
  })
}
