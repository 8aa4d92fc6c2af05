// Switches the server on and off that lets assistants on this computer read the signed-in user's chats, calls and meetings.
import { join } from 'node:path'
import * as z from 'zod'
import { Branding } from '#host/brand/oemManager.ts'
import { handle } from '#host/main/requests.ts'
import { pushToMain } from '#host/main/windows/windows.ts'
import { ChatHistory } from '#host/services/assistant/history.ts'
import type { ChatContext } from '#host/services/assistant/messages.ts'
import { askPage, listenForAnswers } from '#host/services/assistant/pageBridge.ts'
import { AssistantServer } from '#host/services/assistant/server.ts'
import { AssistantToken } from '#host/services/assistant/token.ts'
import { fileName } from '#host/services/database/setupDatabaseService.ts'
import { log } from '#host/services/log/log.ts'
import type { Settings } from '#host/services/settings.ts'
import type { McpContacts, McpServerStatus } from '#host/types/assistant.ts'

const contactsMap: z.ZodType<McpContacts> = z.record(
  z.string(),
  z.object({ name: z.string(), extension: z.string() }),
)

const MCP_PREFERRED_PORT = 3001

const getMcpServerName = () => Branding.APP_NAME.toLowerCase().replace(/\s+/g, '-')

/** Answers what the main window's page asks about the server. The users' databases lie in `folder`. */
export function setupAssistant(settings: Settings, folder: string): void {
  const token = new AssistantToken(settings)
  const chats: ChatContext = { contacts: {}, userId: '' }
  let isAuthEnabled = true
  let running: { server: AssistantServer; file: string } | undefined
  let lastPort: number | undefined

  const getStatus = (): McpServerStatus => {
    const port = running?.server.port
    return port ? { enabled: true, port, url: `http://127.0.0.1:${port}/mcp` } : { enabled: false }
  }

  /**
   * The ports to try in turn. Assistants are set up with the address: it stays over a lost link and, where the usual
   * port is taken, a restart.
   */
  const listPorts = () =>
    [lastPort, MCP_PREFERRED_PORT, settings.get('mcp.port')].filter((port) => port !== undefined)

  function rememberPort(port: number): void {
    lastPort = port
    if (port !== MCP_PREFERRED_PORT) settings.set('mcp.port', port)
  }

  async function stop(): Promise<void> {
    const stopped = running
    running = undefined
    await stopped?.server.stop()
  }

  /** @param isLast whether no later wish waits, which would make a failure's news wrong */
  async function start(file: string, contacts: McpContacts, isLast: () => boolean): Promise<void> {
    if (running?.file === file) return
    await stop()
    try {
      const openHistory = () => new ChatHistory(join(folder, file))
      openHistory().close()
      const { Protocol } = await import('#host/services/assistant/protocol.ts')
      Object.assign(chats, { contacts, userId: file.replace(/\.db$/, '') })
      const protocol = new Protocol(getMcpServerName(), { openHistory, chats, askPage })
      const server = new AssistantServer(protocol, () => (isAuthEnabled ? token.verify : undefined))
      await server.start(listPorts())
      rememberPort(server.port)
      running = { server, file }
      pushToMain('onMcpServerStatus', getStatus())
    } catch (error) {
      log.error('MCP server failed to start:', error)
      if (isLast()) pushToMain('onMcpServerStatus', { enabled: false, error: String(error) })
    }
  }

  /** Starts and stops wait for each other: a sign-out that comes while the server still starts must find it. */
  let turn = Promise.resolve()
  let wishes = 0
  const inTurn = (act: (isLast: () => boolean) => Promise<void>) => {
    const own = ++wishes
    const done = turn.then(() => act(() => own === wishes))
    turn = done.catch(() => undefined)
    return done
  }

  listenForAnswers()
  const from: ['main'] = ['main']
  handle('enableMcpServer', { from, args: [fileName, contactsMap], lenient: true }, ([file, contacts]) =>
    inTurn((isLast) => start(file, contacts, isLast)),
  )
  handle('disableMcpServer', { from, args: [] }, () =>
    inTurn(async () => {
      await stop()
      pushToMain('onMcpServerStatus', getStatus())
    }),
  )
  // Both wait for a start that is under way: its outcome isn't known yet, and it still sets the contacts that it was
  // given.
  handle('getMcpServerStatus', { from, args: [] }, () => turn.then(getStatus))
  handle('updateMcpContacts', { from, args: [contactsMap] }, ([contacts]) =>
    turn.then(() => void (chats.contacts = contacts)),
  )
  handle('mcpGetToken', { from, args: [] }, () => token.getOrCreate())
  handle('mcpRotateToken', { from, args: [] }, () => token.rotate())
  handle('mcpSetAuthEnabled', { from, args: [z.boolean()] }, async ([isEnabled]) => {
    if (isEnabled) await token.getOrCreate()
    isAuthEnabled = isEnabled
  })
}
