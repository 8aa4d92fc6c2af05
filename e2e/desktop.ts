// What a test does to the desktop around the program, on electron-local: it opens menus, sends the machine to sleep, and
// presses the window's close button.
import type { ChildProcess } from 'node:child_process'
import type { Order, PowerEvent, SeenItem, SeenTray, SeenWindow } from '#electron-local/control.ts'

type Place = 'application' | 'context' | 'tray'

interface Answer {
  id: number
  value?: unknown
  error?: string
}

export class Desktop {
  readonly #program: ChildProcess
  #lastId = 0

  constructor(program: ChildProcess) {
    this.#program = program
  }

  readMenu(place: Place): Promise<SeenItem[]> {
    return this.#tell({ order: 'read menu', place }) as Promise<SeenItem[]>
  }

  /** Follows the labels from menu to menu and clicks the last. */
  async click(place: Place, ...labels: string[]): Promise<void> {
    await this.#tell({ order: 'click', place, labels })
  }

  readTray(): Promise<SeenTray> {
    return this.#tell({ order: 'read tray' }) as Promise<SeenTray>
  }

  /** The windows whose address holds this text, the oldest first. */
  async readWindows(url = ''): Promise<SeenWindow[]> {
    const windows = (await this.#tell({ order: 'read windows' })) as SeenWindow[]
    return windows.filter((window) => window.url.includes(url))
  }

  async dragWindow(url: string, x: number, y: number): Promise<void> {
    await this.#tell({ order: 'drag window', url, to: { x, y } })
  }

  async power(event: PowerEvent): Promise<void> {
    await this.#tell({ order: 'power', event })
  }

  /**
   * Presses Ctrl and a key as a keyboard does, so that the host hears of it first. Playwright's keys go to the page alone.
   */
  async pressControl(key: string): Promise<void> {
    await this.#tell({ order: 'press key', key, control: true })
  }

  async closeMainWindow(): Promise<void> {
    await this.#tell({ order: 'close window' })
  }

  isMainWindowVisible(): Promise<boolean> {
    return this.#tell({ order: 'is window visible' }) as Promise<boolean>
  }

  #tell(order: Order): Promise<unknown> {
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      const listen = (answer: Answer) => {
        if (answer.id !== id) return
        this.#program.off('message', listen)
        if (answer.error === undefined) resolve(answer.value)
        else reject(new Error(answer.error))
      }
      this.#program.on('message', listen)
      this.#program.send({ ...order, id })
    })
  }
}
