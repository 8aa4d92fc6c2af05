// The host's settings file. A dotted key names a value inside a record.
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import * as z from 'zod'

/** Every setting and its form; a value of another form counts as absent. */
const forms = {
  'window-bounds': z.object({
    width: z.number(),
    height: z.number(),
    x: z.number().optional(),
    y: z.number().optional(),
    isMaximized: z.boolean().optional(),
    isFullScreen: z.boolean().optional(),
  }),
  'preferences.language': z.string(),
}

type Forms = typeof forms
type Tree = Record<string, unknown>

const isTree = (value: unknown): value is Tree =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export class Settings {
  readonly #file: string
  readonly #values: Tree

  constructor(file: string) {
    this.#file = file
    this.#values = read(file)
  }

  get<Key extends keyof Forms>(key: Key): z.infer<Forms[Key]> | undefined {
    const value = key
      .split('.')
      .reduce<unknown>((inner, name) => (isTree(inner) ? inner[name] : undefined), this.#values)
    return forms[key].safeParse(value).data as z.infer<Forms[Key]> | undefined
  }

  set<Key extends keyof Forms>(key: Key, value: z.infer<Forms[Key]>): void {
    const path = key.split('.')
    const last = path.pop() ?? ''
    let owner = this.#values
    for (const name of path) {
      const inner = owner[name]
      owner = owner[name] = isTree(inner) ? inner : {}
    }
    owner[last] = value
    this.#write()
  }

  /** A reader finds the old file or the new one, never half of it, whatever happens meanwhile. */
  #write(): void {
    const part = `${this.#file}.part`
    mkdirSync(dirname(this.#file), { recursive: true })
    writeFileSync(part, JSON.stringify(this.#values, null, 2), { flush: true })
    renameSync(part, this.#file)
  }
}

function read(file: string): Tree {
  let text: string
  try {
    text = readFileSync(file, 'utf8')
  } catch {
    return {}
  }
  try {
    const values: unknown = JSON.parse(text)
    if (isTree(values)) return values
  } catch {
    // Told below.
  }
  renameSync(file, `${file}.damaged`)
  console.warn(`The settings were damaged and start afresh; ${file}.damaged keeps the old ones.`)
  return {}
}
