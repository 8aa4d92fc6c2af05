// Who has a conversation.
import { OmniAssignType, OmniChatRoomEvent } from '#ui/contactCentre/omni.wire.ts'
import type { Centre } from './centre.ts'
import type { Conversation } from './conversation.ts'
import { addEvent } from './dialogue.ts'

export function assign(
  centre: Centre,
  conversation: Conversation,
  agentId: string,
  type: OmniAssignType = OmniAssignType.MANUAL,
): void {
  conversation.assignee = agentId
  conversation.isPending = true
  centre.tell('ticket_assigned', { ticket_id: conversation.id, agent_id: agentId }, (link) =>
    centre.sees(link, conversation),
  )
  addEvent(centre, conversation, { name: OmniChatRoomEvent.ASSIGNED, type, agent_id: agentId })
  centre.changed()
}
