// Asks the tabs that have the program open whether one of them takes a number. They all hear it on one channel.
import { hasTexts } from '#ui/foundation/checks.ts'

export const CHANNEL_NAME = 'varnok-click-to-dial'

export interface ClickToDialRequest {
  type: 'click-to-dial-request'
  /** A number, or a recording command. */
  number: string
  senderId: string
}

export interface ClickToDialAck {
  type: 'click-to-dial-ack'
  /** The one of the request. */
  senderId: string
  appName: string
}

const ACK_TIMEOUT = 1500

/** The answer of the first tab that takes the number; undefined when none does in time. */
export function offerToOpenTabs(number: string): Promise<Partial<ClickToDialAck> | undefined> {
  const channel = new BroadcastChannel(CHANNEL_NAME)
  const senderId = Math.random().toString(36).slice(2)
  return new Promise((resolve) => {
    const settle = (ack?: Partial<ClickToDialAck>) => {
      clearTimeout(timer)
      channel.close()
      resolve(ack)
    }
    const timer = setTimeout(settle, ACK_TIMEOUT)
    channel.onmessage = ({ data }: MessageEvent<unknown>) => {
      if (!hasTexts(data, 'type', 'senderId')) return
      if (data.type !== 'click-to-dial-ack' || data.senderId !== senderId) return
      settle(typeof data.appName === 'string' ? { appName: data.appName } : {})
    }
    channel.postMessage({ type: 'click-to-dial-request', number, senderId } satisfies ClickToDialRequest)
  })
}
