// What pages can read of the disk: by `readLocalFile` and by the media scheme, which keep to the same folder.
import {
  mkdirSync,
  mkdtempSync,
  realpathSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, win32 } from 'node:path'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import {
  contains,
  isPathWithin,
  localPathOf,
  mayResolve,
  setupLocalFileService,
} from '#host/services/localFiles.ts'
import { handleMediaLoaderRequest } from '#host/services/mediaLoader.ts'

const { handlers } = vi.hoisted(() => ({ handlers: new Map<string, (args: unknown[]) => unknown>() }))
vi.mock('electron', () => ({ app: { isPackaged: true }, protocol: {} }))
vi.mock('#host/main/requests.ts', () => ({
  handle: (member: string, _rules: unknown, run: (args: unknown[]) => unknown) => handlers.set(member, run),
}))

const MAX = 200 * 1024 * 1024
const root = mkdtempSync(join(tmpdir(), 'files-'))
// The program reaches its folder through a link, as it does on macOS.
const folder = join(root, 'downloads')
const real = join(root, 'real')
mkdirSync(join(real, 'sub'), { recursive: true })
mkdirSync(join(root, 'downloads-old'))
symlinkSync(real, folder)

const write = (path: string, content = 'secret') => writeFileSync(join(root, path), content)
write('real/a b.txt', 'hello')
write('real/thousand.JPG', 'x'.repeat(990) + '0123456789')
write('real/empty.pdf', '')
write('outside.txt')
write('downloads-old/x.txt')
symlinkSync(join(root, 'outside.txt'), join(real, 'way out.txt'))
symlinkSync(join(real, 'a b.txt'), join(root, 'way in.txt'))
for (const [name, size] of [
  ['fits.mp4', MAX],
  ['large.mp4', MAX + 1],
] as const) {
  write(`real/${name}`, '')
  truncateSync(join(real, name), size)
}
afterAll(() => rmSync(root, { recursive: true }))

const address = (path: string) =>
  `media-loader://local${join(folder, path).split('/').map(encodeURIComponent).join('/')}`
const outside = (path: string) => address('x').replace(/downloads\/x$/, path)

setupLocalFileService(() => folder)
const read = (url: string) => handlers.get('readLocalFile')?.([url]) as Promise<Uint8Array>
const request = (url: string, range?: string) =>
  handleMediaLoaderRequest(new Request(url, { headers: range ? { Range: range } : {} }), folder)

test('a downloaded file is read, also through a link that leads to it', async () => {
  expect(Buffer.from(await read(address('a b.txt'))).toString()).toBe('hello')
  expect(Buffer.from(await read(outside('way%20in.txt'))).toString()).toBe('hello')
})

test.each([
  ['a file beside the folder', outside('outside.txt'), 403, 'Forbidden'],
  ['the way up in encoded dots', address('sub').replace(/sub$/, '%2e%2e/outside.txt'), 403, 'Forbidden'],
  ['the way up behind an encoded slash', address('sub') + '%2F..%2F..%2Foutside.txt', 403, 'Forbidden'],
  ['a link that leads out', address('way out.txt'), 403, 'Forbidden'],
  ['a folder whose name only begins the same', outside('downloads-old/x.txt'), 403, 'Forbidden'],
  ['a path with a zero byte', address('a b.txt') + '%00', 404, 'Not Found'],
  ['a file that isn’t there', address('none.txt'), 404, 'Not Found'],
  ['a file that isn’t there, outside', outside('none.txt'), 404, 'Not Found'],
  ['a file that is too large for one piece', address('large.mp4'), 413, 'Request Entity Too Large'],
])('%s is refused', async (_, url, status, words) => {
  await expect(read(url)).rejects.toThrow(words)
  const answer = await request(url)
  expect([answer.status, await answer.text()]).toEqual([status, words])
})

test('the folder decides at the moment of the request, also before it exists', async () => {
  const child = realpathSync(join(real, 'a b.txt'))
  expect(await isPathWithin(child, join(folder, 'sub/later'))).toBe(false)
  expect(await isPathWithin(join(realpathSync(real), 'new/x.txt'), join(folder, 'new'))).toBe(true)
  expect(await isPathWithin(realpathSync(real), folder)).toBe(true)
})

test('Windows’ drives and network folders keep their place', () => {
  expect(localPathOf('media-loader://local/C%3A/Users/a/x%20y.pdf', 'win32')).toBe('C:/Users/a/x y.pdf')
  expect(localPathOf('media-loader://local//server/share/x.pdf', 'win32')).toBe('//server/share/x.pdf')
  expect(contains('D:\\', 'D:\\x.pdf', win32)).toBe(true)
  expect(contains('D:\\', 'C:\\x.pdf', win32)).toBe(false)
  expect(contains('C:\\a', 'C:\\ab\\x.pdf', win32)).toBe(false)
})

test.each([
  ['/C%3A/Users/a/x.png', 'C:\\Users\\a', true],
  ['//Office/home/a/x.png', '\\\\office\\home\\a', true],
  ['//evil.example/share/x.png', 'C:\\Users\\a', false],
  ['/%5Cevil.example%5Cshare%5Cx', 'C:\\Users\\a', false],
  ['//office.evil.example/home/x.png', '\\\\office\\home\\a', false],
  ['//%3F/UNC/evil.example/share/x.png', '\\\\?\\UNC\\office\\home', false],
  ['/%5C.%5Cpipe%5Cx', 'C:\\Users\\a', false],
])('on Windows, whether %s is looked at with the folder %s: %s', (path, downloads, isLookedAt) => {
  expect(mayResolve(localPathOf(`media-loader://local${path}`, 'win32'), downloads, 'win32')).toBe(isLookedAt)
})

test('on Windows no address makes the host ask a foreign server', async () => {
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'win32' } }))
  onTestFinished(() => void vi.unstubAllGlobals())
  const url = 'media-loader://local//evil.example/share/x.png'
  // Whoever had looked for the file would say that it isn't there.
  await expect(read(url)).rejects.toThrow('Forbidden')
  expect((await request(url)).status).toBe(403)
})

test.each(['https://crm.example', 'null'])(
  'a page of %s learns nothing of any file',
  async (initiatorOrigin) => {
    for (const url of [address('a b.txt'), address('none.txt')]) {
      const answer = await handleMediaLoaderRequest(
        Object.assign(new Request(url), { initiatorOrigin }),
        folder,
      )
      expect(answer.status).toBe(403)
    }
  },
)

test('a whole file comes with its type and for the program’s pages', async () => {
  const answer = await request(address('thousand.JPG'))
  expect(answer.status).toBe(200)
  expect(Object.fromEntries(answer.headers)).toEqual({
    'accept-ranges': 'bytes',
    'access-control-allow-origin': 'app://webapp',
    'content-length': '1000',
    'content-type': 'image/jpeg',
  })
  expect((await answer.text()).length).toBe(1000)
  const empty = await request(address('empty.pdf'))
  expect([empty.status, await empty.text()]).toEqual([200, ''])
})

test.each([
  ['bytes=0-', 206, 'bytes 0-999/1000'],
  ['bytes=-', 206, 'bytes 0-999/1000'],
  ['bytes=-10', 206, 'bytes 990-999/1000'],
  ['bytes=-5000', 206, 'bytes 0-999/1000'],
  ['bytes=990-5000', 206, 'bytes 990-999/1000'],
  ['bytes=500-100', 416, 'bytes */1000'],
  ['bytes=1000-', 416, 'bytes */1000'],
  ['bytes=-0', 416, 'bytes */1000'],
  ['lines=1-2', 400, null],
])('of a thousand bytes, the range %s is answered with %i', async (range, status, contentRange) => {
  const answer = await request(address('thousand.JPG'), range)
  expect([answer.status, answer.headers.get('Content-Range')]).toEqual([status, contentRange])
  if (status === 206) expect(await answer.text()).toMatch(/0123456789$/)
})

test('one answer holds up to 200 MB', async () => {
  const { status, headers, body } = await request(address('fits.mp4'))
  expect([status, headers.get('Content-Length')]).toEqual([200, String(MAX)])
  await body?.cancel()
})

test('a player that asks for all of a large video gets its beginning', async () => {
  const { status, headers, body } = await request(address('large.mp4'), 'bytes=0-')
  expect([status, headers.get('Content-Range')]).toEqual([206, `bytes 0-${MAX - 1}/${MAX + 1}`])
  await body?.cancel()
})
