// Where the link between a conversation and a record is kept: most channels leave it to the CRM, SMS keeps its own.
import type { ObjectReference, SearchResult } from '#ui/crm/crm.wire.ts'
import { IntegrationManager, type LinkableObjects } from '#ui/crm/engine/integrationManager.ts'
import { SmsIntegrationManager } from '#ui/crm/engine/smsIntegrationManager.ts'
import type { LinkPlace } from '#ui/crm/records/linkPlace.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'

export type TitledRecord = Pick<SearchResult, 'id' | 'type' | 'title'>

/** Reads and changes the link of one conversation. A change that isn't confirmed gives false, or fails. */
export interface LinkChannel {
  read(): Promise<LinkableObjects>
  /** Where the page hears of links that change elsewhere: a reactive text that changes with them. */
  readonly revision?: string
  link(record: TitledRecord): Promise<boolean>
  /** Links a record that was just made or changed, whose title is a guess. */
  linkResolved(record: TitledRecord): Promise<boolean>
  unlink(record: ObjectReference): Promise<boolean>
}

export function linkChannelOf({
  integrationId,
  customerId,
  conversationId,
  channel,
}: LinkPlace): LinkChannel {
  if (channel === OmniChannel.SMS) return new SmsIntegrationManager(integrationId, conversationId)
  const manager = IntegrationManager.getInstance()
  const link = ({ id, type }: ObjectReference) =>
    manager.setObjectLink(integrationId, customerId, conversationId, channel, id, type)
  return {
    read: () => manager.searchLinkableObjects(integrationId, customerId, conversationId, channel),
    link,
    linkResolved: link,
    unlink: ({ id, type }) => manager.deleteObjectLink(integrationId, conversationId, channel, type, id),
  }
}
