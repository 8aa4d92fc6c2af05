// An agent whose page lends out its connection to the contact-centre service, so that a measurement begins with a frame.
import type { Client, Stage } from '#e2e/stage.ts'

declare global {
  /** The page's connection to the contact-centre service. */
  var omniSocket: WebSocket
}

function keepSocket(): void {
  window.WebSocket = class extends WebSocket {
    constructor(address: string | URL) {
      super(address)
      if (String(address).includes('/omni/')) globalThis.omniSocket = this
    }
  }
}

export const agnieszka = (stage: Stage): Promise<Client> =>
  stage.agent('agnieszka', 'Agent', { prepare: (context) => context.addInitScript(keepSocket) })
