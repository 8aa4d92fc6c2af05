// Answers of the PBX that don't say what they answer: they come in the order of the requests.
import { onEnd } from '#ui/foundation/endings.ts'
import { currentLink } from '#ui/session/link/link.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

type Answer =
  | 'got-call-notes-update-response'
  | 'got-call-subject-update-response'
  | 'got-disposition-response'

/** Sends a request and waits for its own answer: whether the PBX has taken it. Without a link it hasn't. */
export function answersInOrder(answer: Answer): (send: () => void) => Promise<boolean> {
  const unanswered: ((isTaken: boolean) => void)[] = []
  emitter.on(answer, (result) => unanswered.shift()?.(result === 1))
  onEnd('link', () => {
    for (const resolve of unanswered.splice(0)) resolve(false)
  })
  return (send) => {
    const { promise, resolve } = Promise.withResolvers<boolean>()
    if (currentLink()) unanswered.push(resolve)
    else resolve(false)
    send()
    return promise
  }
}
