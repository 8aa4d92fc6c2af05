import { beforeEach, expect, test, vi } from 'vitest'
import { setupDnsResolutionService } from '#host/services/srv.ts'

const { handlers, resolver } = vi.hoisted(() => ({
  handlers: new Map<string, (args: unknown[]) => unknown>(),
  resolver: { resolveSrv: vi.fn(), setServers: vi.fn() },
}))
vi.mock('#host/main/requests.ts', () => ({
  handle: (member: string, _rules: unknown, run: (args: unknown[]) => unknown) => handlers.set(member, run),
}))
vi.mock('#host/main/devSettings.ts', () => ({ devSettings: { dnsServer: '127.0.0.1:5300' } }))
vi.mock('#host/services/log/log.ts', () => ({ log: { info: vi.fn(), warn: vi.fn() } }))
vi.mock('node:dns/promises', () => ({
  Resolver: class {
    setServers = resolver.setServers
    resolveSrv = resolver.resolveSrv
  },
}))

beforeEach(setupDnsResolutionService)
const resolveSrv = (host: string) => handlers.get('resolveSrv')?.([host])

test('usable records come by priority, then by weight, then as the resolver gave them', async () => {
  const record = (name: string, priority: number, weight: number, port = 443) => ({
    name,
    priority,
    weight,
    port,
    type: 'SRV',
  })
  resolver.resolveSrv.mockResolvedValue([
    record('backup', 20, 99),
    record('light', 10, 5),
    record('heavy', 10, 60),
    record('heavy too', 10, 60),
    record('.', 1, 1),
    record('', 1, 1),
    record('https://elsewhere', 1, 1),
    record('no port', 1, 1, 0),
  ])
  expect(await resolveSrv('larkfield.test')).toEqual([
    { name: 'heavy', port: 443, priority: 10, weight: 60 },
    { name: 'heavy too', port: 443, priority: 10, weight: 60 },
    { name: 'light', port: 443, priority: 10, weight: 5 },
    { name: 'backup', port: 443, priority: 20, weight: 99 },
  ])
  expect(resolver.setServers).toHaveBeenCalledWith(['127.0.0.1:5300'])
})

test('a failed lookup is a domain without servers', async () => {
  resolver.resolveSrv.mockRejectedValue(Object.assign(new Error('none'), { code: 'ENODATA' }))
  expect(await resolveSrv('')).toEqual([])
  expect(resolver.resolveSrv).toHaveBeenLastCalledWith('_cvproxy._tcp.')
})
