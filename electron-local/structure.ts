// Takes out of a value what can't travel with it, and puts it back on the other side.
// Both functions also run as text in a page, so they use nothing from outside.

export type Taken<Part> = [path: string[], part: Part][]

/**
 * Gives the value without the parts for which `pick` gave something, and then what it gave, with the places. Where
 * nothing was taken it is the value itself, without a copy: the rows of a database are a hundred thousand parts.
 */
export function takeOut<Part>(
  value: unknown,
  pick: (part: unknown) => Part | undefined,
): [rest: unknown, taken: Taken<Part>] {
  const taken: Taken<Part> = []
  const path: string[] = []
  const without = (part: unknown, depth: number): unknown => {
    const picked = pick(part)
    if (picked !== undefined) {
      taken.push([path.slice(0, depth), picked])
      return null
    }
    if (typeof part !== 'object' || part === null) return part
    const isList = Array.isArray(part)
    if (!isList && Object.prototype.toString.call(part) !== '[object Object]') return part
    // An object of a class arrives as a plain one: what the class adds doesn't travel.
    const isPlain = isList || [Object.prototype, null].includes(Object.getPrototypeOf(part) as object | null)
    let rest = isPlain ? part : { ...part }
    for (const [key, item] of Object.entries(part)) {
      path[depth] = key
      const kept = without(item, depth + 1)
      if (kept === item) continue
      if (rest === part) rest = isList ? [...(part as unknown[])] : { ...part }
      Object.defineProperty(rest, key, { value: kept, writable: true, enumerable: true, configurable: true })
    }
    return rest
  }
  return [without(value, 0), taken]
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
