// Owns the connection to the contact-centre service: logs the agent in whenever it opens, for as long as the session lives.
import { ApiError } from '#ui/contactCentre/engine/client/errors.ts'
import { OmniClient } from '#ui/contactCentre/engine/client/omniClient.ts'
import { endConnection, useConnection } from '#ui/contactCentre/engine/client/service.ts'
import { messageEvents } from '#ui/contactCentre/engine/events/messageEvents.ts'
import { endOutlastedListening, peopleEvents } from '#ui/contactCentre/engine/events/peopleEvents.ts'
import { ticketEvents } from '#ui/contactCentre/engine/events/ticketEvents.ts'
import { useOmniStore } from '#ui/contactCentre/engine/omniStore.ts'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import { refreshSelection } from '#ui/contactCentre/engine/tickets/selection.ts'
import { useTicketsStore } from '#ui/contactCentre/engine/tickets/ticketsStore.ts'
import { OmniServerError, type OmniLoginReply } from '#ui/contactCentre/omni.wire.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { logger } from '#ui/foundation/logger.ts'
import { getAgents } from '#ui/session/requests/agentRequests.ts'
import { useContactCenterConfigStore } from '#ui/state/contactCenterConfig.ts'

export function connect(domain: string, token: string): void {
  endConnection()
  const client: OmniClient = new OmniClient({
    domain,
    token,
    handlers: { ...ticketEvents, ...messageEvents, ...peopleEvents },
    onOpen: () => void login(client, domain, token),
    onStateChange: (clientConnectionState) => useOmniStore().$patch({ clientConnectionState }),
  })
  useConnection({ client, domain, token })
}

async function login(client: OmniClient, domain: string, token: string): Promise<void> {
  try {
    takeLogin(await client.request('login', { token, app: 'agent', domain }))
  } catch (error) {
    const code = error instanceof ApiError ? error.code : undefined
    // Only a login lists the conversations, so those that are there are taken for current.
    if (code !== OmniServerError.ALREADY_AUTHENTICATED) {
      logger.omni.error('Error connecting to Omni:', { error: String(error) })
      // A token that was refused once is refused again.
      if (code === OmniServerError.AUTH_FAILED) client.disconnect()
      else if (client.isConnected) client.reconnect()
      return
    }
  }
  client.settle()
  useOmniStore().$patch({ isLoggedIn: true })
  refreshSelection()
}

function takeLogin({
  agents = [],
  queues = [],
  tickets = [],
  ticket_statuses = [],
  channels = {},
  mailboxes = [],
}: Partial<OmniLoginReply>): void {
  useAgentsStore().setAgents(agents)
  useQueuesStore().setQueues(queues)
  endOutlastedListening()
  useTicketsStore().setTickets(tickets)
  useContactCenterConfigStore().$patch((config) => {
    config.ticketStatuses = ticket_statuses.map(({ id }) => id)
    config.channels = new Map(Object.entries(channels))
    config.mailboxes = mailboxes
  })
  // The client proxy knows on which phones they are.
  getAgents()
}

onEnd('link', endConnection)
