// The titles of CRM records that the SMS server has linked without a name.
import { onEnd } from '#ui/foundation/endings.ts'
import { shallowReactive } from 'vue'
import { engine } from '#ui/state/engines/engines.ts'

export interface CrmField {
  readonly id: string
  readonly logic_type?: string | null
}

const CRM_TITLE_CACHE_MAX = 500

/** The titles that were fetched, the oldest first. */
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

/** Fetches a record's title. A failure goes unreported, since the conversation then shows its next best name. */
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
  // The end of the session has removed the key, so this title is no longer wanted.
  if (!crmTitleInflight.delete(key) || !title) return
  const [oldest = ''] = crmTitleCache.keys()
  if (crmTitleCache.size >= CRM_TITLE_CACHE_MAX) crmTitleCache.delete(oldest)
  crmTitleCache.set(key, title)
}

/** Called after a link has changed. Forgets the title of one record, or all titles of the integration. */
export function clearSmsCrmTitle(providerId: string, objectId = ''): void {
  const prefix = crmTitleKey(providerId, objectId)
  for (const key of crmTitleCache.keys())
    if (objectId ? key === prefix : key.startsWith(prefix)) crmTitleCache.delete(key)
}

onEnd('link', () => {
  crmTitleCache.clear()
  crmTitleInflight.clear()
})
