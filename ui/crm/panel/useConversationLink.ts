// The link of one conversation in one CRM: what it is, and how the user changes it. A rematch takes the link away
// first, so every way out of it but a new link puts the old one back.
import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { SearchResult } from '#ui/crm/crm.wire.ts'
import { IntegrationManager, type LinkableObjects } from '#ui/crm/engine/integrationManager.ts'
import { linkChannelOf, type TitledRecord } from '#ui/crm/engine/linkChannels.ts'
import type { LinkPlace } from '#ui/crm/records/linkPlace.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { session } from '#ui/state/session/session.ts'

/**
 * The last step that was asked for each user and place. Whoever comes back to a conversation waits for what was left
 * running there.
 */
const lastSteps = new Map<string, Promise<void>>()
/**
 * The records that couldn't be linked, as when the connection was lost, by user and place. The user's next visit tries
 * once more.
 */
const owedLinks = new Map<string, TitledRecord>()

export function useConversationLink(place: LinkPlace) {
  const channel = linkChannelOf(place)
  const { sessionEnded } = IntegrationManager.getInstance()
  const key = JSON.stringify([session.currentUserId, place])

  /** The linked or suggested records; absent while they load. */
  const answer = shallowRef<LinkableObjects>()
  const linkableObjects = computed(() => answer.value?.objects ?? [])
  const linkedObject = computed(() => {
    const [first, second] = linkableObjects.value
    return first?.unlinked || second ? undefined : first
  })
  const linkedObjectBeforeRematch = shallowRef<SearchResult>()
  /** The user is choosing a record. */
  const isChoosing = ref(false)
  const linkingInProgress = ref(false)

  function inTurn(step: () => Promise<void>): Promise<void> {
    const done = Promise.resolve(lastSteps.get(key))
      .then(() => (sessionEnded.aborted ? undefined : step()))
      .finally(() => lastSteps.get(key) === done && lastSteps.delete(key))
    lastSteps.set(key, done)
    return done
  }

  let loadedRevision: string | undefined

  async function read(): Promise<void> {
    loadedRevision = channel.revision
    answer.value = await channel.read()
  }

  function load(): Promise<void> {
    answer.value = undefined
    return read()
  }

  async function change(request: () => Promise<boolean>, failure: MessageKey): Promise<boolean> {
    if (sessionEnded.aborted) return false
    linkingInProgress.value = true
    const isDone = await request().catch((error: unknown) => {
      logger.crm.warn('A link could not be changed', { error: String(error) })
      return false
    })
    linkingInProgress.value = false
    if (!isDone) toast.error(t(failure))
    return isDone
  }

  async function restore(): Promise<void> {
    const former = linkedObjectBeforeRematch.value
    if (former && (await change(() => channel.link(former), 'crm.linking-failed')))
      linkedObjectBeforeRematch.value = undefined
  }

  /**
   * Ends the choice of a record. While the former record isn't back the choice stays open, so that Cancel can try
   * again.
   */
  async function endChoice(): Promise<void> {
    await restore()
    isChoosing.value = linkedObjectBeforeRematch.value !== undefined
    await load()
  }

  const linkBy = (request: () => Promise<boolean>) =>
    inTurn(async () => {
      if (await change(request, 'crm.linking-failed')) linkedObjectBeforeRematch.value = undefined
      await endChoice()
    })

  const unlink = (isRematch: boolean) =>
    inTurn(async () => {
      const record = linkedObject.value
      if (!record) return
      const isDone = await change(() => channel.unlink(record), 'crm.unlinking-failed')
      if (isRematch && isDone) {
        linkedObjectBeforeRematch.value = record
        isChoosing.value = true
      }
      await load()
    })

  async function open(): Promise<void> {
    await load()
    const owed = owedLinks.get(key)
    if (!owed || answer.value?.failed) return
    owedLinks.delete(key)
    if (!linkedObject.value && (await change(() => channel.link(owed), 'crm.linking-failed'))) await load()
  }

  async function leave(): Promise<void> {
    await inTurn(restore)
    if (linkedObjectBeforeRematch.value) owedLinks.set(key, linkedObjectBeforeRematch.value)
  }

  void inTurn(open)
  // The link changes elsewhere when a colleague links a record, or after a restart, when the stored conversation shows
  // before the server's. What the user is doing goes on meanwhile.
  watch(
    () => channel.revision,
    () => inTurn(async () => (channel.revision === loadedRevision ? undefined : read())),
  )
  onScopeDispose(() => void leave())
  // The former link is put back at once and out of turn, since the page won't live to see an answer.
  useEventListener(window, ['beforeunload', 'pagehide'], () => {
    if (linkedObjectBeforeRematch.value && !linkingInProgress.value) void endChoice()
  })

  return {
    isLoading: computed(() => !answer.value),
    hasFailed: computed(() => answer.value?.failed === true),
    linkableObjects,
    linkedObject,
    linkedObjectBeforeRematch,
    isChoosing,
    linkingInProgress,
    reload: () => inTurn(load),
    link: (record: TitledRecord) => linkBy(() => channel.link(record)),
    linkResolved: (record: TitledRecord): void => {
      if (sessionEnded.aborted) owedLinks.set(key, record)
      else void linkBy(() => channel.linkResolved(record))
    },
    unlink: () => unlink(false),
    rematch: () => unlink(true),
    cancel: async (): Promise<void> => {
      if (linkedObjectBeforeRematch.value) await inTurn(endChoice)
      else isChoosing.value = false
    },
  }
}
