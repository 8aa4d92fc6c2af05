// What the screens ask of the service about WhatsApp templates, and what they tell the user of the answers.
import { until } from '@vueuse/core'
import { fetchFromService } from '#ui/contactCentre/engine/client/service.ts'
import { useOmniStore } from '#ui/contactCentre/engine/omniStore.ts'
import { useWhatsAppTemplatesStore } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { valuesInOrder } from '#ui/foundation/texts/placeholders.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'

const LONG = { timeout: 5000 }

function tellOf(kind: 'success' | 'error', text: MessageKey, endpoints: readonly string[]): void {
  if (endpoints.length > 0)
    toast[kind](t(text, { endpoints: endpoints.map(readableNumber).join(', ') }), LONG)
}

function tellFailure(text: MessageKey, error: unknown): void {
  logger.omni.warn('The templates service has failed', { error: String(error) })
  toast.error(t(text), LONG)
}

/**
 * Loads the templates. Returns false when that fails, and the store then goes on with what it has. After a reload or a
 * lost link the contact centre comes later than whoever asks; one that refuses never comes.
 */
export async function loadTemplates(): Promise<boolean> {
  const omni = useOmniStore()
  await until(() => omni.isLoggedIn || omni.isRefused).toBe(true)
  try {
    useWhatsAppTemplatesStore().setEndpoints(await fetchFromService('get_wa_templates', {}))
    return true
  } catch (error) {
    tellFailure('cc.whatsapp-templates.fetch-error', error)
    return false
  }
}

/** Deletes a template in all its languages, on every number. */
export async function deleteTemplate(name: string): Promise<void> {
  const templates = useWhatsAppTemplatesStore()
  templates.deletingTemplateNames.add(name)
  // Several deletions share one notice.
  const notice = toast.info(t('cc.whatsapp-templates.deleting-template'), {
    id: 'deleting-template',
    timeout: Infinity,
  })
  const finish = () => {
    templates.deletingTemplateNames.delete(name)
    if (templates.deletingTemplateNames.size === 0) toast.dismiss(notice)
  }
  try {
    const { endpoints, failedEndpoints } = await fetchFromService('delete_wa_template', { name })
    finish()
    templates.removeTemplate({ name, endpoints })
    tellOf('success', 'cc.whatsapp-templates.delete-success', endpoints)
    tellOf('error', 'cc.whatsapp-templates.delete-failed', failedEndpoints)
  } catch (error) {
    finish()
    tellFailure('cc.whatsapp-templates.delete-error', error)
  }
}

/**
 * Finds the numbers that have a template of this title already. The service gives no reason for a refusal, but a number
 * takes a title only once in a language.
 */
async function findNamesakes(name: string, language: string): Promise<(endpointId: string) => boolean> {
  const templates = useWhatsAppTemplatesStore()
  try {
    // A colleague may have saved templates since they were listed here.
    templates.setEndpoints(await fetchFromService('get_wa_templates', {}))
  } catch (error) {
    logger.omni.warn('Nobody tells why a template was refused', { error: String(error) })
  }
  return (id) =>
    templates.getTemplates(id).some((other) => other.title === name && other.language === language)
}

/** Whether some number has taken the template that is being written. */
export async function submitTemplate(): Promise<boolean> {
  const { draft, exampleValues } = useWhatsAppTemplatesStore()
  const { language, message: text } = draft
  const name = draft.title.trim()
  const notice = toast.info(t('cc.whatsapp-templates.creating-template'), { timeout: Infinity })
  try {
    const endpoints = await fetchFromService('create_wa_template', {
      name,
      language,
      payload: { text, example_args: valuesInOrder(text, exampleValues) },
    })
    toast.dismiss(notice)
    const { taken = [], refused = [] } = Object.groupBy(endpoints, ({ apiResponseStatus }) =>
      apiResponseStatus === 200 || apiResponseStatus === 201 ? 'taken' : 'refused',
    )
    const ids = (some: typeof taken) => some.map(({ endpointId }) => endpointId)
    if (refused.length > 0) {
      const hasNamesake = await findNamesakes(name, language)
      const { known = [], failed = [] } = Object.groupBy(ids(refused), (id) =>
        hasNamesake(id) ? 'known' : 'failed',
      )
      tellOf('error', 'cc.whatsapp-templates.create-exists', known)
      tellOf('error', 'cc.whatsapp-templates.create-failed', failed)
    }
    tellOf('success', 'cc.whatsapp-templates.create-success', ids(taken))
    return taken.length > 0 || refused.length === 0
  } catch (error) {
    toast.dismiss(notice)
    tellFailure('cc.whatsapp-templates.create-error', error)
    return false
  }
}
