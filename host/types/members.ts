// The kinds of members that the bridge objects are made of. Requests and notices are declared as the host
// answers them, pushes as lists of what they carry; everything else is derived or built from these.

/** A request as a page calls it: what the host returns arrives later, what it throws rejects. */
export type Asked<Requests> = {
  [Name in keyof Requests]: Requests[Name] extends (...args: infer Arguments) => infer Answer
    ? (...args: Arguments) => Promise<Awaited<Answer>>
    : never
}

/** Registers a listener that is called with what the push carries. */
export type Subscribe<Payload extends unknown[]> = (callback: (...payload: Payload) => void) => void

/** As `Subscribe`, but the listener finds the payload behind an empty first argument. */
export type SubscribeWithEvent<Payload extends unknown[]> = (
  callback: (event: null, ...payload: Payload) => void,
) => void

/** As `Subscribe`, and gives back a function that removes exactly this listener. */
export type SubscribeWithRemover<Payload extends unknown[]> = (
  callback: (...payload: Payload) => void,
) => () => void

/** Registers a listener for the pushes that belong to one id. */
export type SubscribeTo<Payload extends unknown[]> = (
  id: string,
  callback: (...payload: Payload) => void,
) => void

/** Drops what the subscription of the same family registered. */
export type Unsubscribe = () => void

/** How the host's answer to a request travels; errors would lose their own words as rejections. */
export type Settled = { value: unknown } | { error: string }
