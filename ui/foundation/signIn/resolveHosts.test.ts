// In which order the desktop program tries the servers of a domain.
import '#ui/testing/desktopPage.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { resolveHosts } from './hosts.ts'

const resolveSrv = vi.fn()
Object.assign(desktopAPI!, { resolveSrv })
afterEach(() => vi.useRealTimers())

const hosts = async (host: string, email: string) =>
  (await resolveHosts(host, email)).map(
    ({ host, isDirectFallback, isForeign }) => `${host}${isDirectFallback ? '!' : ''}${isForeign ? '?' : ''}`,
  )

test('a given server is the only one', async () => {
  expect(await hosts('pbx.example.com', 'nora@larkfield.test')).toEqual(['pbx.example.com!'])
  expect(resolveSrv).not.toHaveBeenCalled()
})

test('the servers that the domain names come first, then the domain itself', async () => {
  resolveSrv.mockResolvedValueOnce([{ name: 'b.larkfield.test' }, { name: 'a.larkfield.test' }])
  expect(await hosts('', 'Nora@Larkfield.test')).toEqual([
    'b.larkfield.test',
    'a.larkfield.test',
    'larkfield.test!',
  ])
  expect(await hosts('', 'nora')).toEqual([])
})

test('a server outside the domain is told from those within', async () => {
  const names = ['PBX.Larkfield.test', 'larkfield.test.thief.test', 'notlarkfield.test', 'larkfield.test']
  resolveSrv.mockResolvedValueOnce(names.map((name) => ({ name })))
  expect(await hosts('', 'nora@larkfield.test')).toEqual([
    'PBX.Larkfield.test',
    'larkfield.test.thief.test?',
    'notlarkfield.test?',
    'larkfield.test',
    'larkfield.test!',
  ])
})

test('without an answer the domain alone is tried', async () => {
  resolveSrv.mockRejectedValueOnce(new Error('refused'))
  expect(await hosts('', 'nora@larkfield.test')).toEqual(['larkfield.test!'])
  vi.useFakeTimers()
  resolveSrv.mockReturnValueOnce(new Promise(() => undefined))
  const answer = hosts('', 'nora@larkfield.test')
  await vi.runAllTimersAsync()
  expect(await answer).toEqual(['larkfield.test!'])
})
