// How tests play the PBX's administrator.
import type { Pbx } from '../pbx.ts'
import { settingsOf, type Settings } from '../services/configuration.ts'

/** Changes what is named and leaves the rest. Who is signed in is told to reload. */
export function configure(
  pbx: Pbx,
  { fields, options, features, services, ...rest }: Partial<Settings>,
): void {
  const settings = Object.assign(settingsOf(pbx), rest)
  Object.assign(settings.fields, fields)
  Object.assign(settings.options, options)
  Object.assign(settings.features, features)
  Object.assign(settings.services, services)
  pbx.clients.tell({ type: 'event', event: 'event_reload' })
}
