// A headset with buttons, in a journey. The software of EPOS headsets is a server on the user's computer, which this plays.
import type { WebSocketRoute } from 'playwright-core'
import type { ClientOptions } from '#e2e/stage.ts'
import { userIdOf } from '#sandbox/company/company.ts'

/** What the program and the headset's software tell each other. The names are the vendor's. */
interface Message {
  Event: string
  EventType?: 'Request' | 'Notification' | 'Acknowledgement'
  CallID?: string
}

export class Headset {
  #line: WebSocketRoute | undefined
  /** The id of the call that the program has told the headset of last. */
  #callId: string | undefined

  /** The options for the sign-in of whoever wears the headset. */
  optionsFor(extension: string): ClientOptions {
    const preferences = { headset_device: 'EPOS ADAPT', headset_integration_enabled: true }
    return {
      storage: { [`preferences-audio-${userIdOf(extension)}`]: JSON.stringify(preferences) },
      prepare: (context) => context.routeWebSocket('wss://127.0.0.1:41088', (line) => this.#connect(line)),
    }
  }

  get hasCall(): boolean {
    return this.#callId !== undefined
  }

  /** @param Event "InCallAccepted", "CallHold", "HeldCallResumed", "CallEnded" and the like */
  press(Event: string): void {
    this.#send({ Event, EventType: 'Notification', CallID: this.#callId })
  }

  #connect(line: WebSocketRoute): void {
    this.#line = line
    line.onMessage((text) => {
      const { Event, CallID } = JSON.parse(text.toString()) as Message
      this.#callId = CallID ?? this.#callId
      this.#send({ Event, EventType: 'Acknowledgement', CallID })
    })
    this.#send({ Event: 'SocketConnected' })
  }

  #send(message: Message): void {
    this.#line?.send(JSON.stringify(message))
  }
}
