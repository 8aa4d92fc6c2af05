// What each assistant's settings need to find this program: the address, and the token where one is asked for.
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

/** The token goes through a variable, which that program reads: arguments are shown to every account of the computer. */
export function buildClaudeDesktopConfig({ url, authorization }: Access): string {
  const server = authorization
    ? {
        command: 'npx',
        args: ['mcp-remote', url, '--header', 'Authorization:${AUTH_HEADER}'],
        env: { AUTH_HEADER: authorization },
      }
    : { command: 'npx', args: ['mcp-remote', url] }
  return JSON.stringify({ mcpServers: { [serverName()]: server } }, null, 2)
}

export function buildGenericConfig({ url, authorization }: Access): string {
  const header = authorization ? ['', `Required header: Authorization: ${authorization}`] : []
  return [`Streamable HTTP: ${url}`, `SSE:             ${url.replace(/\/mcp$/, '/sse')}`, ...header].join(
    '\n',
  )
}
