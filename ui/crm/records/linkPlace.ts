// The conversation whose link to a record one CRM keeps.
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'

export interface LinkPlace {
  integrationId: string
  customerId: string
  conversationId: string
  channel: OmniChannel
}
