// The log of the services that talk to REST servers. Failures are always logged, and everything else only after `enable()`.
import { logger } from '#ui/foundation/logger.ts'

export class APILogger {
  #enabled = false

  enable(): void {
    this.#enabled = true
    logger.api.info('API Logger enabled')
  }

  disable(): void {
    this.#enabled = false
    logger.api.info('API Logger disabled')
  }

  log(message: string, ...args: unknown[]): void {
    this.debug(message, ...args)
  }

  debug(message: string, ...args: unknown[]): void {
    if (this.#enabled) logger.api.debug(message, asData(args))
  }

  warn(message: string, ...args: unknown[]): void {
    logger.api.warn(message, asData(args))
  }

  error(message: string, ...args: unknown[]): void {
    logger.api.error(message, asData(args))
  }
}

const asData = (args: unknown[]) => (args.length > 0 ? { args: args.map(String) } : undefined)

export const APIServiceLogger = new APILogger()
