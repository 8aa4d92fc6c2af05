// Made-up conversations of any number and length.
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { newConversation, newMessage, type Conversation } from '#sandbox/centre/conversation.ts'

export interface CentreSize {
  conversations: number
  /** How many messages each conversation has; one in five is an agent's answer. */
  messages: number
  /** The number of the agent who has the conversations; without it nobody has them. */
  agent?: string
  /** How many of them wait for an agent all the same. */
  waiting?: number
}

const MINUTE = 60e9

export function madeConversations({
  conversations,
  messages,
  agent,
  waiting = 0,
}: CentreSize): Conversation[] {
  const now = Date.now() * 1e6
  return Array.from({ length: conversations }, (_, at) => {
    const agentId = agent && at >= waiting ? `Agent/${agent}` : ''
    const customer = { id: `+${12_022_000_000 + at}`, name: `Customer ${at + 1}` }
    const began = now - messages * MINUTE
    const conversation = newConversation({ channel: OmniChannel.WHATSAPP, customer }, began - at * MINUTE)
    conversation.messages = Array.from({ length: messages }, (__, index) => {
      const by = index % 5 === 3 ? agentId : ''
      const message = by ? `Noted, thank you (${index + 1})` : `Reading ${index + 1}: ${(index * 7) % 19} m/s`
      return newMessage(conversation, by, { message }, began + (index + 1) * MINUTE)
    })
    return Object.assign(conversation, { id: `made-${at}`, assignee: agentId })
  })
}
