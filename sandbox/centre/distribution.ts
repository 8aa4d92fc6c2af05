// Gives the conversations of some queues to agents by itself, and takes them back from those who let a customer wait.
import { OmniAssignType, OmniChatRoomEvent } from '#ui/contactCentre/omni.wire.ts'
import { assign, giveBack } from './assignment.ts'
import type { Agent } from './agents.ts'
import type { Centre } from './centre.ts'
import { isAgents, type Conversation } from './conversation.ts'

/** The pause is long enough for a conversation to be seen waiting. */
const LOOK_EVERY_MS = 2000
const FIRST_RESPONSE_MS = 2 * 60_000
const MOST = 3

/** Distributes conversations from the call on, until the process ends. */
export function giveOut(centre: Centre): void {
  setInterval(() => {
    for (const conversation of centre.open)
      if (centre.findQueue(conversation.queueId)?.isGivenOut) look(centre, conversation)
  }, LOOK_EVERY_MS).unref()
}

function look(centre: Centre, conversation: Conversation): void {
  const { assignee, messages } = conversation
  const since = messages.findLast(({ event }) => event?.name === OmniChatRoomEvent.ASSIGNED)
  const hasAnswered = messages.some((message) => isAgents(message) && message.time > (since?.time ?? 0))
  if (!assignee) {
    const agent = chooseAgent(centre, conversation)
    if (agent) assign(centre, conversation, agent.id, OmniAssignType.AUTOMATIC)
  } else if (since?.event?.type === OmniAssignType.AUTOMATIC && !hasAnswered) {
    if (Date.now() - since.time / 1e6 > FIRST_RESPONSE_MS) giveBack(centre, conversation)
  }
}

/**
 * Chooses the agent with the fewest conversations who hasn't let this customer wait before. Nobody gets more than
 * `MOST`.
 */
function chooseAgent(centre: Centre, { queueId, messages }: Conversation): Agent | undefined {
  const late = messages.flatMap(({ event }) =>
    event?.name === OmniChatRoomEvent.FIRST_RESPONSE_TIMEOUT ? [event.from_agent_id] : [],
  )
  const count = ({ id }: Agent) =>
    centre.open.filter((other) => other.queueId === queueId && other.assignee === id).length
  return centre.agents.all
    .filter((agent) => centre.isMember(agent.id, queueId) && centre.agents.isAvailable(agent))
    .filter((agent) => !late.includes(agent.id) && count(agent) < MOST)
    .sort((a, b) => count(a) - count(b))[0]
}
