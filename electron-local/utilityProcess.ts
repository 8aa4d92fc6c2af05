// `utilityProcess`: a Node process beside the host's, which speaks to it through `process.parentPort`.
import { fork, type ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'

/**
 * Runs before the module, to give it the `parentPort` that it has in Electron. Node keeps what is sent until somebody
 * listens.
 */
const parentPort = `process.parentPort = {
  on: (name, take) => process.on(name, (data) => take({ data })),
  postMessage: (message) => process.send(message),
}`

class UtilityProcess extends EventEmitter<{ message: [unknown]; exit: [number] }> {
  readonly #child: ChildProcess

  constructor(modulePath: string, args: string[]) {
    super()
    const execArgv = ['--import', `data:text/javascript,${encodeURIComponent(parentPort)}`]
    this.#child = fork(modulePath, args, { execArgv, serialization: 'advanced' })
    this.#child.on('message', (message) => this.emit('message', message))
    this.#child.on('exit', (code) => this.emit('exit', code ?? 1))
    const end = () => this.#child.kill('SIGKILL')
    process.once('exit', end)
    this.#child.once('exit', () => process.off('exit', end))
  }

  postMessage(message: object): void {
    this.#child.send(message)
  }

  kill(): boolean {
    return this.#child.kill('SIGKILL')
  }
}

export const utilityProcess = {
  fork: (modulePath: string, args: string[] = []): UtilityProcess => new UtilityProcess(modulePath, args),
}
