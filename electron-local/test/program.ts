// A small program for the tests: one window, a page that it serves itself, a second scheme, and a host that echoes.
import { app, BrowserWindow, ipcMain, protocol } from 'electron'
import { join } from 'node:path'

const say = (...words: string[]) => console.log(words.join(' '))

protocol.registerSchemesAsPrivileged([{ scheme: 'app' }, { scheme: 'picture' }])
// Comes before the lock, which holds per user-data folder.
app.setPath('userData', process.argv[2] ?? '')
if (app.requestSingleInstanceLock()) void start()
else app.exit()

async function start(): Promise<void> {
  // Skips the executable, the script and the folder, so only the extra arguments are printed.
  app.on('second-instance', (_event, argv) => say('later start', ...argv.slice(3)))
  await app.whenReady()

  const policy =
    "default-src 'self' 'unsafe-inline' 'unsafe-eval'; img-src picture:; connect-src 'self' picture:"
  protocol.handle('app', () => {
    const headers = { 'Content-Type': 'text/html', 'Content-Security-Policy': policy }
    // The inline script runs while the page is parsed, so `early` tells whether the bridge was
    // there before it.
    return new Response('<!doctype html><title>page</title><script>early = typeof bridge</script>', {
      headers,
    })
  })
  protocol.handle('picture', ({ url }) => {
    const size = new URL(url).pathname.slice(1)
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}"/>`
    const headers = { 'Content-Type': 'image/svg+xml', 'Access-Control-Allow-Origin': 'app://main' }
    return new Response(picture, { headers })
  })

  ipcMain.handle('echo', (event, ...args: unknown[]) => [event.senderFrame?.origin, ...args])
  ipcMain.handle('fail', () => {
    throw new Error('on purpose')
  })
  ipcMain.on('push', ({ sender }, ...args: unknown[]) => sender.send('push', ...args))

  const webPreferences = { preload: join(import.meta.dirname, 'preload.cjs') }
  ipcMain.handle('open', async () => {
    const second = new BrowserWindow({ width: 500, height: 400, webPreferences })
    second.once('closed', () => say('the second window closed'))
    await second.loadURL('app://main/second')
  })

  const window = new BrowserWindow({ webPreferences })
  window.webContents.setWindowOpenHandler(({ url }) => {
    say('opens', url)
    return { action: 'deny' }
  })
  window.webContents.on('will-navigate', (event) => {
    // Addresses arrive here in the program's own form, so the pages' own start with `app:`.
    if (event.url.startsWith('app:')) return
    say('leaves for', event.url)
    event.preventDefault()
  })
  await window.loadURL('app://main/')
  say('ready')
}
