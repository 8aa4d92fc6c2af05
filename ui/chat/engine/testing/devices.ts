// Several people's computers in one test, each with its own page and its own file, signed in to one sandbox. The
// test's file begins with `// @vitest-environment happy-dom`.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, onTestFinished, vi, type MockInstance } from 'vitest'
import { databaseHost } from '#e2e/storage/databaseHost.ts'
import { demoPassword, domain } from '#sandbox/company/company.ts'
import type { ChatControl } from '#sandbox/control/chat.ts'
import { startSandbox } from '#sandbox/index.ts'
import type { Sandbox } from '#sandbox/types.ts'
import type { ChatApiEvents } from '#ui/chat/engine/emitter.ts'
import { stubBrowserParts } from '#ui/chat/engine/testing/browserParts.ts'
import type * as Page from '#ui/chat/engine/testing/page.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Message, MessageRecord } from '#ui/chat/records/message.ts'

// Each device loads these modules anew, but only the first time are they compiled: that is no part of any test.
beforeAll(async () => {
  await import('#ui/chat/engine/testing/page.ts')
})

export const eventually = <Result>(check: () => Result): Promise<Awaited<Result>> =>
  vi.waitFor(async () => await check(), { interval: 10 }) as Promise<Awaited<Result>>

interface Disk {
  folder: string
  storage: Storage
}

export class Device {
  readonly mailbox: string
  readonly page: typeof Page
  readonly api: typeof Page.ChatAPI
  /** What the engine has logged as an error. */
  readonly errors: MockInstance
  /** What is left on the computer when the page ends. */
  readonly disk: Disk

  constructor(mailbox: string, page: typeof Page, disk: Disk) {
    this.mailbox = mailbox
    this.disk = disk
    this.page = page
    this.api = page.ChatAPI
    this.errors = vi.spyOn(page.logger.chat, 'error')
    const snapshot = {
      value: 'idle',
      context: { userAccount: { edition: 1, authType: {} }, savedAccounts: [] },
    }
    page.registerEngine('login', { getSnapshot: () => snapshot, send: () => undefined } as never)
  }

  get userId(): string {
    return this.page.CvproxyManager.currentUserId
  }

  get isSynced(): boolean {
    return this.page.chatSyncState.value === 'synced'
  }

  get sessions(): ChatSession[] {
    return this.page.store.state.chat.sessions
  }

  session(id: string): ChatSession {
    const session = this.sessions.find((held) => held.id === id)
    if (!session) throw new Error(`${this.mailbox} has no session ${id}`)
    return session
  }

  /** Logs in. Resolves when the login has been sent; `settled` waits for the rest. */
  async connect(mailbox = this.mailbox): Promise<void> {
    const { CvproxyManager: proxy, dispatch } = this.page
    await dispatch('socket/setServerIp', `pbx.${domain}`)
    await dispatch('socket/storeUserEmail', `${mailbox}@${domain}`)
    await dispatch('socket/storeUserPassword', demoPassword)
    await proxy.connect()
    const nonce = proxy.emitter.next('LOGIN_STATE.NONCE_FETCHED', AbortSignal.timeout(20_000))
    proxy.getNonceFromCvp()
    await nonce
    await proxy.sendAuthRequest()
  }

  async signIn(mailbox?: string): Promise<this> {
    await this.connect(mailbox)
    await this.settled()
    return this
  }

  /**
   * Waits until the device is synchronised, the server has answered all that it asked, and it has applied the answers.
   */
  async settled(): Promise<void> {
    await eventually(() => expect(this.isSynced).toBe(true))
    const { CvproxyManager: proxy, inTurn } = this.page
    await inTurn('a wait', () => undefined)
    const actionid = crypto.randomUUID()
    await new Promise<void>((resolve) => {
      const stop = proxy.emitter.on('recv-msg', (text) => {
        if (!text.includes(actionid)) return
        stop()
        resolve()
      })
      proxy.send({ action: 'ping', actionid })
    })
    await inTurn('a wait', () => undefined)
  }

  /** Sends a text as the composer does. */
  write(session_id: string, content: string, more: Partial<MessageRecord> = {}): Message {
    const timestamp = BigInt(Date.now()) * 1_000_000n
    const body = { from: this.userId, status: '', content, deleted: false }
    const message = this.page.MessageFactory.createMessage({
      session_id,
      type: 'text',
      body,
      timestamp,
      ...more,
    })
    void this.api.messageSend(message)
    return message
  }

  async stored(id: string): Promise<Message> {
    const message = await this.page.database().getById(id)
    if (!message) throw new Error(`${this.mailbox} hasn't stored ${id}`)
    return message
  }

  /** Collects the arguments of each event of that name from now on. */
  hear<Name extends keyof ChatApiEvents>(name: Name): ChatApiEvents[Name][] {
    const heard: ChatApiEvents[Name][] = []
    this.api.emitter.on(name, (...given) => heard.push(given))
    return heard
  }

  /** Asks for something, and waits for the event that answers it. */
  async answer<Name extends keyof ChatApiEvents>(
    name: Name,
    ask: () => unknown,
  ): Promise<ChatApiEvents[Name]> {
    const answer = this.api.emitter.next(name, AbortSignal.timeout(20_000))
    ask()
    return answer
  }
}

export interface Office {
  sandbox: Sandbox
  server: ChatControl
  /** A computer that isn't signed in yet; with a disk, the one whose page has ended. */
  device: (mailbox: string, disk?: Disk) => Promise<Device>
  /** Waits until nothing is on its way between the devices that are signed in. */
  quiet: () => Promise<void>
}

export async function openOffice(
  history: Parameters<ChatControl['startWith']>[0] | 'demo' = 'nothing',
): Promise<Office> {
  const sandbox = await startSandbox()
  const server = sandbox.control.chat
  if (history !== 'demo') server.startWith(history)
  stubBrowserParts(sandbox)
  const folder = mkdtempSync(join(tmpdir(), 'chat-devices-'))
  const devices: Device[] = []
  onTestFinished(async () => {
    for (const { page } of devices) page.endSession()
    await sandbox.close()
    rmSync(folder, { recursive: true, force: true })
  })

  const device = async (
    mailbox: string,
    disk: Disk = { folder: mkdtempSync(join(folder, 'device-')), storage: new Storage() },
  ) => {
    const given: Record<string, unknown> = {
      ...databaseHost(disk.folder),
      desktopRequestHeaders: {},
      sendDuration: () => Promise.resolve(),
    }
    vi.stubGlobal(
      'desktopAPI',
      new Proxy(given, { get: (_, name: string) => given[name] ?? (() => undefined) }),
    )
    // A page's own module keeps hold of the storage that it finds.
    vi.stubGlobal('localStorage', disk.storage)
    vi.resetModules()
    const made = new Device(mailbox, await import('#ui/chat/engine/testing/page.ts'), disk)
    // What a page loads late has to come from the same set of modules.
    await import('#ui/storage/desktopSQLiteDatabaseService.ts')
    devices.push(made)
    return made
  }
  const quiet = async () => {
    // A message takes several rounds: it brings a receipt, which may make somebody ask for something.
    for (let round = 0; round < 4; round++)
      await Promise.all(devices.filter(({ userId }) => userId).map((signedIn) => signedIn.settled()))
  }
  return { sandbox, server, device, quiet }
}
