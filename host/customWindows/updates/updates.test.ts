// The real updater and our provider against a server that answers what each case wants.
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { globSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import https from 'node:https'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { json } from 'node:stream/consumers'
import { afterAll, afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { app, BrowserWindow, shell } from '#host/customWindows/testing/electron.ts'
import { toPackagePath } from '#host/customWindows/updates/storePackage.ts'
import { isDevelopmentVersion, UpdateManager } from '#host/customWindows/updates/updateManager.ts'
import { createUpdater } from '#host/customWindows/updates/updater.ts'
import { VerifyingExecutor } from '#host/customWindows/updates/verifyingExecutor.ts'
import { state } from '#host/main/state.ts'
import { log } from '#host/services/log/log.ts'
import type { AppUpdateEventData } from '#host/types/updates.ts'
import { makeCertificate } from '#sandbox/server/certificate.ts'

vi.mock('electron', () => import('#host/customWindows/testing/electron.ts'))
vi.mock('electron-updater', async (original) => {
  const { BaseUpdater, Provider } = await original<typeof import('electron-updater')>()
  // The updater of an installed program can be made only inside Electron.
  return { BaseUpdater, Provider, default: { autoUpdater: { httpExecutor: 'own' } } }
})
vi.mock('#host/main/resources.ts', () => ({ resource: (name: string) => join('resources', name) }))

const folder = mkdtempSync(join(tmpdir(), 'updates-'))
Object.assign(app, { isPackaged: false, getPath: () => folder, whenReady: () => Promise.resolve() })
const user = {
  license: 'larkfield',
  tenant: '',
  pbx_version: '7',
  brand: 0,
  email: 'nora@a.test',
  lang: 'de',
}

let reply: object
let status: number
let asked: unknown
let download: RequestListener
let main: BrowserWindow

const answer: RequestListener = (request, response) => {
  if (request.method === 'GET') download(request, response)
  else
    void json(request).then((body) => {
      asked = [request.url, body]
      response.writeHead(status).end(JSON.stringify(reply))
    })
}
const server = createServer(answer).listen(0, '127.0.0.1')
await once(server, 'listening')
const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
const offer = {
  code: 0,
  version: '2.0.0',
  link: `${address}/files/a.msix?signed=1`,
  checksum: createHash('sha512').update('package').digest('base64'),
}

beforeEach(() => {
  ;[reply, status, asked] = [offer, 200, undefined]
  download = (_request, response) => response.end('package')
  rmSync(join(folder, 'updates'), { recursive: true, force: true })
  state.mainWindow = (main = new BrowserWindow()) as never
  vi.spyOn(log, 'error').mockReturnValue()
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})
afterAll(() => {
  server.close()
  rmSync(folder, { recursive: true })
})

const lastEvent = () => main.webContents.send.mock.lastCall?.[1] as AppUpdateEventData | undefined

async function check(qelmServerOverride = `${address}/qelm/`, disabled = false): Promise<UpdateManager> {
  const manager = new UpdateManager({
    disabled,
    useQelmProvider: true,
    qelmServerOverride,
    ignoresCertificateErrors: true,
  })
  await manager.checkForUpdates(user)
  return manager
}

test('a check describes the program to the server, and not the user to the log', async () => {
  const logged = vi.spyOn(log, 'info')
  reply = { ...offer, deadline: '7', change_log: 'bm90ZXM=' }
  await check()
  expect(asked).toMatchObject([
    '/qelm/varnok_next_update',
    { ...user, brand: '0', installed: '1.0.0', arch: '64' },
  ])
  expect(lastEvent()).toMatchObject({
    status: 'update-available',
    info: { version: '2.0.0', path: offer.link, deadline: 7, releaseNotes: 'bm90ZXM=' },
  })
  expect(logged.mock.calls.join()).toMatch(/"license":"lar\*\*\*".*"email":"no\*\*\*@a.test"/)
})

test.each([{ code: 4 }, { code: 100, link: 7 }, { version: '1.0.0' }, { version: '0.9.0' }])(
  'a reply with %j offers nothing',
  async (change) => {
    reply = { ...offer, ...change }
    await check()
    expect(lastEvent()?.status).toBe('update-not-available')
  },
)

test.each([
  [{ code: '0' }, 200, 'unhandled code: 0'],
  [{ link: '' }, 200, 'missing required update metadata'],
  [{ link: 'a.exe' }, 200, 'Invalid URL'],
  [{ checksum: undefined }, 200, 'missing the checksum'],
  [{}, 201, 'failed with status: 201'],
])('a reply with %j and the status %i fails with "%s"', async (change, given, message) => {
  ;[reply, status] = [{ ...offer, ...change }, given]
  await check()
  expect(lastEvent()).toMatchObject({
    status: 'error',
    info: { message: expect.stringContaining(message) as string },
  })
})

test.each<[string, RequestListener]>([
  ['is another file', (_request, response) => response.end('forgery')],
  ['is gone', (_request, response) => response.writeHead(404).end()],
  [
    'is cut off',
    (_request, response) =>
      response.writeHead(200, { 'Content-Length': 7 }).write('pack', () => response.destroy()),
  ],
  [
    'is led to the disk',
    (_request, response) => response.writeHead(302, { Location: 'file:///etc/passwd' }).end(),
  ],
])('a download that %s fails and leaves nothing to install; the next one works', async (_what, faulty) => {
  const sound = download
  download = faulty
  const manager = await check()
  await manager.downloadUpdate()
  expect(lastEvent()?.status).toBe('error')
  // When a download breaks off, the updater may still be creating the temporary file that it writes to. It never
  // installs that one.
  expect(globSync('updates/pending/!(temp-*)', { cwd: folder })).toEqual([])
  download = sound
  await manager.downloadUpdate()
  expect(lastEvent()?.status).toBe('update-downloaded')
})

test('a server that nobody vouches for is not asked, though the pages ignore certificate errors', async () => {
  const forger = https.createServer(await makeCertificate('a.test'), answer).listen(0, '127.0.0.1')
  onTestFinished(() => void forger.close())
  await once(forger, 'listening')
  await check(`https://127.0.0.1:${(forger.address() as AddressInfo).port}`)
  expect([asked, lastEvent()?.status]).toEqual([undefined, 'error'])
})

test('an installed program leaves its own way to the network only where that checks no certificates', () => {
  app.isPackaged = true
  onTestFinished(() => void (app.isPackaged = false))
  expect(createUpdater({ ignoresCertificateErrors: false })).toEqual({ httpExecutor: 'own' })
  expect(createUpdater({ ignoresCertificateErrors: true })).toHaveProperty(
    'httpExecutor',
    expect.any(VerifyingExecutor),
  )
})

test('where updates are off, nothing is asked', async () => {
  await (await check(address, true)).downloadUpdate()
  expect([asked, lastEvent()]).toEqual([undefined, undefined])
})

test('a store package goes by its bare name, is opened by the system, and says why when that fails', async () => {
  vi.stubGlobal(
    'process',
    Object.create(process, { platform: { value: 'win32' }, windowsStore: { value: true } }),
  )
  const manager = await check()
  expect(lastEvent()?.info?.path).toBe('a.msix')
  await manager.relaunchAndInstall()
  expect(lastEvent()?.info).toEqual({ message: 'msix install requested but no downloaded file path' })

  await manager.downloadUpdate()
  shell.openPath.mockResolvedValueOnce('no installer')
  await manager.relaunchAndInstall()
  expect(lastEvent()?.info).toEqual({ message: 'msix shell open failed: no installer' })
  expect(app.quit).not.toHaveBeenCalled()
  await manager.relaunchAndInstall()
  expect(basename(shell.openPath.mock.lastCall![0])).toBe('a.msix')
  expect(app.quit).toHaveBeenCalledOnce()
})

test('a store package’s download is found in its own cache', () => {
  const real = join(folder, 'Packages/our.app_8wek/LocalCache/Local/pending/a.msix')
  mkdirSync(dirname(real), { recursive: true })
  writeFileSync(real, '')
  const reported = join(folder, 'pending/a.msix')
  expect(toPackagePath(reported, 'our.app', folder)).toBe(real)
  expect(toPackagePath(reported, 'our', folder)).toBe(reported)
})

test('only a pre-release named "dev" is a development build', () => {
  expect(['1.0.0-dev.3', '1.0.0-rc.dev', '1.0.0-devil', '1.0.0+a-dev'].map(isDevelopmentVersion)).toEqual([
    true,
    true,
    false,
    false,
  ])
})
