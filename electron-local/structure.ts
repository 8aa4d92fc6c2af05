// Takes out of a value what can't travel with it, and puts it back on the other side.
// Both functions also run as text in a page, so they use nothing from outside.

export type Taken<Part> = [path: string[], part: Part][]

/** A copy of the value, and with their places the parts that `pick` gave something for. */
export function takeOut<Part>(
  value: unknown,
  pick: (part: unknown) => Part | undefined,
): [rest: unknown, taken: Taken<Part>] {
  const taken: Taken<Part> = []
  const path: string[] = []
  const copyItem = (key: string, item: unknown) => {
    path.push(key)
    const copied = copy(item)
    path.pop()
    return copied
  }
  const copy = (part: unknown): unknown => {
    const picked = pick(part)
    if (picked !== undefined) {
      taken.push([[...path], picked])
      return null
    }
    if (Array.isArray(part)) return part.map((item, index) => copyItem(String(index), item))
    if (Object.prototype.toString.call(part) !== '[object Object]') return part
    return Object.fromEntries(Object.entries(part as object).map(([key, item]) => [key, copyItem(key, item)]))
  }
  return [copy(value), taken]
}

export function putBack(rest: unknown, taken: Taken<unknown>): unknown {
  for (const [path, part] of taken) {
    const last = path.at(-1)
    if (last === undefined) return part
    const owner = path.slice(0, -1).reduce((inner, key) => (inner as Record<string, unknown>)[key], rest)
    Object.defineProperty(owner, last, { value: part, writable: true, enumerable: true, configurable: true })
  }
  return rest
}
