// Finds the servers that offer a domain's client proxy, by the service records of DNS, which pages can't ask for.
import { Resolver } from 'node:dns/promises'
import * as z from 'zod'
import { devSettings } from '#host/main/devSettings.ts'
import { handle } from '#host/main/requests.ts'
import { log } from '#host/services/log/log.ts'
import type { SrvRecord } from '#host/types/data.ts'

export function setupDnsResolutionService(): void {
  handle('resolveSrv', { from: ['main'], args: [z.string()] }, ([host]) => resolveSrv(host))
}

/** The usable records, best first. A failed lookup counts as a domain without any. */
async function resolveSrv(host: string): Promise<SrvRecord[]> {
  const srvHostname = `_cvproxy._tcp.${host}`
  log.info(`[SRV] Resolution starting: ${srvHostname}`)
  try {
    // A resolver of its own knows the name servers of the network that the machine is on now.
    const resolver = new Resolver()
    if (devSettings.dnsServer) resolver.setServers([devSettings.dnsServer])
    const result = (await resolver.resolveSrv(srvHostname))
      .filter(isUsable)
      .sort((a, b) => a.priority - b.priority || b.weight - a.weight)
      .map(({ name, port, priority, weight }) => ({ name, port, priority, weight }))
    log.info(`[SRV] Records returned for ${host}: ${result.length} records`, result)
    return result
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    log.warn(`[SRV] Resolution failed for ${host}:`, code ?? message)
    return []
  }
}

/** A lone "." says that the domain offers no such service. */
const isUsable = ({ name, port }: SrvRecord) =>
  name !== '' && name !== '.' && !name.includes('/') && port > 0 && port <= 65_535
