// The browser edition as a browser asks for it.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'
import { afterAll, expect, test } from 'vitest'
import { securityHeaders, servePages } from './pages.ts'

const outside = mkdtempSync(join(tmpdir(), 'pages-'))
const folder = join(outside, 'pages')
mkdirSync(join(folder, 'assets'), { recursive: true })
writeFileSync(join(outside, 'secret.txt'), 'secret')
writeFileSync(join(folder, 'index.html'), '<main>')
writeFileSync(join(folder, 'guest.html'), '<form>')
writeFileSync(join(folder, 'assets/main-B2x.js'), 'start()')
const serve = servePages(folder)
const get = (path: string, headers = {}) => serve(new Request(`https://pbx.localhost${path}`, { headers }))

afterAll(() => rmSync(outside, { recursive: true }))

test.each([
  ['/', {}],
  ['/contact/101', {}],
  ['/search/a.b', { Accept: 'text/html,*/*' }],
])('%s opens the program', async (path, headers) => {
  const response = await get(path, headers)
  expect(await response.text()).toBe('<main>')
  expect(response.headers.get('Cache-Control')).toBe('no-cache')
})

test('guests of meetings get a page of their own, with its files beside it', async () => {
  const read = async (path: string) => (await serve(new Request(`https://meet.localhost${path}`))).text()
  expect([await read('/meeting/?number=4711'), await read('/meeting/live')]).toEqual(['<form>', '<form>'])
  expect(await read('/meeting/assets/main-B2x.js')).toBe('start()')
})

test('every file comes with the headers that administrators are told to send', async () => {
  const { headers } = await get('/assets/main-B2x.js')
  const told = readFileSync(join(import.meta.dirname, '../../docs/administrators.md'), 'utf8')
  for (const [name, value] of Object.entries(securityHeaders)) {
    expect(headers.get(name)).toBe(value)
    expect(told).toContain(`${name}: ${value}\n`)
  }
})

test('a hashed asset is compressed and kept, an unchanged page is not sent again', async () => {
  const response = await get('/assets/main-B2x.js', { 'Accept-Encoding': 'gzip, br' })
  expect(response.headers.get('Content-Type')).toContain('text/javascript')
  expect(response.headers.get('Cache-Control')).toContain('immutable')
  expect(brotliDecompressSync(await response.bytes()).toString()).toBe('start()')

  const tag = (await get('/')).headers.get('ETag')
  expect((await get('/', { 'If-None-Match': tag })).status).toBe(304)
})

test.each(['/assets/gone-A1.js', '/..%2fsecret.txt', '/assets/..%5c..%5c..%5csecret.txt', '/%00.js', '/%zz'])(
  '%s gives nothing',
  async (path) => {
    expect((await get(path)).status).toBeGreaterThanOrEqual(400)
  },
)
