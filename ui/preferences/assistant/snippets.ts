// What each assistant's settings need to find this program: the address, and the token where one is asked for.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { Branding } from '#ui/foundation/look/branding.ts'

/** In place of a token that isn't shown. */
export const HIDDEN_TOKEN = '•'.repeat(24)

export interface Access {
  url: string
  /** "Bearer" and the token, as it is to be written; empty where none is asked for. */
  authorization: string
}

const serverName = () => Branding.APP_NAME.replace(/\s+/g, '-').toLowerCase()

export function buildClaudeCodeConfig({ url, authorization }: Access): string {
  const header = authorization && ` --header "Authorization: ${authorization}"`
  return `claude mcp add -s user --transport http ${serverName()} ${url}${header}`
}

/** On Windows that program breaks arguments with spaces, so what has one goes through a variable. */
function authorizationArguments(authorization: string): { args: string[]; env?: Record<string, string> } {
  if (!authorization) return { args: [] }
  return desktopAPI?.platform === 'win32'
    ? { args: ['--header', 'Authorization:${AUTH_HEADER}'], env: { AUTH_HEADER: authorization } }
    : { args: ['--header', `Authorization: ${authorization}`] }
}

export function buildClaudeDesktopConfig({ url, authorization }: Access): string {
  const { args, env } = authorizationArguments(authorization)
  const server = { command: 'npx', args: ['mcp-remote', url, ...args], ...(env && { env }) }
  return JSON.stringify({ mcpServers: { [serverName()]: server } }, null, 2)
}

export function buildGenericConfig({ url, authorization }: Access): string {
  const header = authorization ? ['', `Required header: Authorization: ${authorization}`] : []
  return [`Streamable HTTP: ${url}`, `SSE:             ${url.replace(/\/mcp$/, '/sse')}`, ...header].join(
    '\n',
  )
}
