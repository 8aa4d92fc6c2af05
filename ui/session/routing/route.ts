// What a route is: who takes the frames of one name, and what these must hold for the taker to rely on it.
import { hasForm, type Form } from '#ui/foundation/forms.ts'
import { logger } from '#ui/foundation/logger.ts'

export type Frame = Record<string, unknown>

/** @param text the frame as it came */
export type Route = (frame: Frame, text: string) => unknown

/** A route for frames of the form that `take` relies on. A refusal and a frame that lacks something are logged and dropped. */
export const route =
  (form: Form, take: (frame: never) => unknown): Route =>
  (frame) => {
    const { action, event, error_code } = frame
    if (error_code !== undefined) logger.cvproxy.warn('The PBX refused a request', { action, error_code })
    else if (hasForm(frame, form)) return take(frame as never)
    else logger.cvproxy.warn('A frame lacks what its name says', { action, event })
    return undefined
  }
