// What a route is: who takes the frames of one name, and what these must hold for the taker to rely on it.
import { hasForm, type Form } from '#ui/foundation/forms.ts'
import { logger } from '#ui/foundation/logger.ts'

export type Frame = Record<string, unknown>

/** @param text the frame as it came */
export type Route = (frame: Frame, text: string) => unknown

/** A route for frames of the form that `take` relies on. A refusal is dropped, and so is a frame that lacks something. */
export const route =
  (form: Form, take: (frame: never) => unknown): Route =>
  (frame) => {
    const { type, action, event, error_code } = frame
    // An event refuses nothing: its code belongs to what it tells.
    if (error_code !== undefined && type !== 'event') return undefined
    if (hasForm(frame, form)) return take(frame as never)
    logger.cvproxy.warn('A frame lacks what its name says', { action, event })
    return undefined
  }
