// The titles of CRM records that the SMS server has linked without a name.
import { onEnd } from '#ui/foundation/endings.ts'
import { shallowReactive } from 'vue'
import { engine } from '#ui/state/engines/engines.ts'

export interface CrmField {
  readonly id: string
  readonly logic_type?: string | null
}

const CRM_TITLE_CACHE_MAX = 500

/** The oldest first. */
const crmTitleCache = shallowReactive(new Map<string, string>())
const crmTitleInflight = new Set<string>()

const crmTitleKey = (providerId: string, objectId: string) => `${providerId}:${objectId}`

export const cachedCrmTitle = (providerId: string, objectId: string): string | undefined =>
  crmTitleCache.get(crmTitleKey(providerId, objectId))

export function composeCrmTitle(
  fields: readonly CrmField[],
  data: Readonly<Record<string, unknown>>,
): string {
  const valueOf = (logicType: string) => {
    const value = data[fields.find(({ logic_type }) => logic_type === logicType)?.id ?? '']
    return typeof value === 'string' ? value.trim() : ''
  }
  return ['first_name', 'middle_name', 'last_name'].map(valueOf).filter(Boolean).join(' ') || valueOf('title')
}

/** Without a title the conversation has its next best name, so a failure goes unreported. */
export async function resolveCrmTitle(
  providerId: string,
  objectType: string,
  objectId: string,
  fields: readonly CrmField[],
): Promise<void> {
  const key = crmTitleKey(providerId, objectId)
  if (crmTitleCache.has(key) || crmTitleInflight.has(key) || fields.length === 0) return
  crmTitleInflight.add(key)
  const data = await engine('integrations')
    .fetchObjectData(providerId, objectType, objectId)
    .catch(() => undefined)
  const title = data && composeCrmTitle(fields, data)
  // A sign-out has taken the key away.
  if (!crmTitleInflight.delete(key) || !title) return
  const [oldest = ''] = crmTitleCache.keys()
  if (crmTitleCache.size >= CRM_TITLE_CACHE_MAX) crmTitleCache.delete(oldest)
  crmTitleCache.set(key, title)
}

/** After a link has changed: forgets one record's title, or all of the integration. */
export function clearSmsCrmTitle(providerId: string, objectId = ''): void {
  const prefix = crmTitleKey(providerId, objectId)
  for (const key of crmTitleCache.keys())
    if (objectId ? key === prefix : key.startsWith(prefix)) crmTitleCache.delete(key)
}

onEnd('link', () => {
  crmTitleCache.clear()
  crmTitleInflight.clear()
})
