// Joins the two worlds of a page: the one of its own scripts and the isolated one of its preload script. They share
// the document but no objects; what passes between them is copied, and a function becomes one that calls the original.
import type { putBack, takeOut, Taken } from '#electron-local/structure.ts'

interface Packed {
  rest: unknown
  taken: Taken<Reference>
}

type Reference = { function: number } | { promise: number }

type Letter =
  | { kind: 'call'; target: number; args: Packed }
  | { kind: 'answer'; value: Packed }
  | { kind: 'failure'; error: unknown }
  | { kind: 'resolve'; target: number; value: Packed }
  | { kind: 'reject'; target: number; error: unknown }
  | { kind: 'forget'; target: number }

/**
 * Each world takes the letter out of its own copy of the envelope. The event that carries it lives until a full
 * collection, and would otherwise hold on to the letter.
 */
type Envelope = Letter[]

interface Structure {
  takeOut: typeof takeOut
  putBack: typeof putBack
}

type AnyFunction = (...args: unknown[]) => unknown

export interface Link {
  /** Calls the other world's main function. */
  call(...args: unknown[]): unknown
}

/**
 * One end of the link. It also runs as text in the page's world, so it uses nothing from outside but its arguments.
 * A page could learn the channel's name by tampering with its own world, and would gain nothing: the channel reaches
 * only functions that the page was given anyway.
 */
export function linkWorlds(
  channel: string,
  here: 'page' | 'preload',
  structure: Structure,
  main: AnyFunction,
): Link {
  const there = here === 'page' ? 'preload' : 'page'
  const functions = new Map<number, AnyFunction>([[0, main]])
  const promises = new Map<number, { resolve(value: unknown): void; reject(error: unknown): void }>()
  const unused = new FinalizationRegistry((target: number) => tell({ kind: 'forget', target }))
  let lastId = 0
  let answer: Letter | undefined

  // When this returns, the other world's listeners have run.
  const tell = (letter: Letter) => {
    const envelope: Envelope = [letter]
    const event = new CustomEvent(`${channel}-${there}`, { detail: envelope, cancelable: true })
    const isRead = !dispatchEvent(event)
    envelope.pop()
    // If the letter didn't arrive, the copying throws the reason. It isn't tried for every letter: a clone's buffer
    // waits for a full collection, too.
    if (!isRead) structuredClone(letter)
  }

  const asError = (error: unknown) => (error instanceof Error ? error : new Error(String(error)))

  const refer = (part: unknown): Reference | undefined => {
    if (typeof part === 'function') {
      functions.set(++lastId, part as AnyFunction)
      return { function: lastId }
    }
    if (!(part instanceof Promise)) return undefined
    const target = ++lastId
    part.then(
      (value: unknown) => tell({ kind: 'resolve', target, value: pack(value) }),
      (error: unknown) => tell({ kind: 'reject', target, error: asError(error) }),
    )
    return { promise: target }
  }

  const pack = (value: unknown): Packed => {
    const [rest, taken] = structure.takeOut(value, refer)
    // Without functions the value goes as it is, so that what can't be cloned fails as it does in Electron.
    return { rest: taken.length > 0 ? rest : value, taken }
  }

  const unpack = ({ rest, taken }: Packed): unknown =>
    structure.putBack(
      rest,
      taken.map(([path, part]) => [path, 'function' in part ? proxy(part.function) : waiting(part.promise)]),
    )

  const waiting = (target: number) =>
    new Promise((resolve, reject: (error: unknown) => void) => promises.set(target, { resolve, reject }))

  const call = (target: number, args: unknown[]): unknown => {
    tell({ kind: 'call', target, args: pack(args) })
    const given = answer
    answer = undefined
    if (given?.kind === 'answer') return unpack(given.value)
    throw given?.kind === 'failure' ? given.error : new Error('The other world does not answer')
  }

  const proxy = (target: number): AnyFunction => {
    const caller = (...args: unknown[]) => call(target, args)
    unused.register(caller, target)
    return caller
  }

  const receive = (letter: Letter) => {
    switch (letter.kind) {
      case 'call':
        try {
          const result = functions.get(letter.target)?.(...(unpack(letter.args) as unknown[]))
          tell({ kind: 'answer', value: pack(result) })
        } catch (error) {
          tell({ kind: 'failure', error: asError(error) })
        }
        break
      case 'answer':
      case 'failure':
        answer = letter
        break
      case 'resolve':
        promises.get(letter.target)?.resolve(unpack(letter.value))
        promises.delete(letter.target)
        break
      case 'reject':
        promises.get(letter.target)?.reject(letter.error)
        promises.delete(letter.target)
        break
      case 'forget':
        functions.delete(letter.target)
    }
  }

  addEventListener(`${channel}-${here}`, (event) => {
    // What can't be cloned arrives as null.
    const letter = (event as CustomEvent<Envelope | null>).detail?.pop()
    if (!letter) return
    event.preventDefault()
    receive(letter)
  })
  return { call: (...args) => call(0, args) }
}

/** The page's main function: it publishes an object under a name, or runs a function that comes as text. */
function serve(order: 'publish' | 'run', subject: string, content: unknown): unknown {
  const freeze = (part: unknown): unknown => {
    if (typeof part === 'object' && part !== null && !ArrayBuffer.isView(part))
      Object.values(part).forEach(freeze)
    return ArrayBuffer.isView(part) ? part : Object.freeze(part)
  }
  if (order === 'publish')
    return void Object.defineProperty(window, subject, { value: freeze(content), enumerable: true })
  // As in Electron, the function leaves its surroundings behind; unlike there, the page's policy has to allow `eval`.
  return ((0, eval)(`(${subject})`) as AnyFunction)(...(content as unknown[]))
}

/** The text that opens the page's end of the link. */
export function pageScript(channel: string, structure: Structure): string {
  const { takeOut, putBack } = structure
  return `(${String(linkWorlds)})(${JSON.stringify(channel)}, 'page', { takeOut: ${String(takeOut)}, putBack: ${String(putBack)} }, ${String(serve)})`
}
