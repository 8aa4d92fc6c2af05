// The host's settings file. A dotted key names a value inside a record; the secrets of saved accounts lie beside them.
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import * as z from 'zod'
import { log } from '#host/services/log/log.ts'

const windowBounds = z.object({
  width: z.number(),
  height: z.number(),
  x: z.number().optional(),
  y: z.number().optional(),
  isMaximized: z.boolean().optional(),
  isFullScreen: z.boolean().optional(),
})

/** Every setting and its form; a value of another form counts as absent. */
const forms = {
  'window-bounds': windowBounds,
  'dashboard-wallboard-erg-window-bounds': windowBounds,
  'dashboard-wallboard-queue-window-bounds': windowBounds,
  'dashboard-live-calls-window-bounds': windowBounds,
  'dashboard-members-window-bounds': windowBounds,
  'dashboard-completed-calls-window-bounds': windowBounds,
  /** SHA-256 of the agreement that the user has accepted. */
  'eula.acceptedHash': z.string(),
  'preferences.language': z.string(),
  'advanced.ignoreCertificateErrors': z.boolean(),
  /** The token that lets assistants in, encrypted, in Base64. */
  'mcp.token': z.string(),
  /** The last port of the assistants' server that wasn't the usual one. */
  'mcp.port': z.int().min(1).max(65_535),
  /** Version of the program that ran last. */
  lastRunVersion: z.string(),
}

/** The secrets of a saved account, both encrypted, in Base64. */
const accountData = z.object({ password: z.string(), pin: z.string() })
export type AccountData = z.infer<typeof accountData>

type Forms = typeof forms
type Tree = Record<string, unknown>

const isTree = (value: unknown): value is Tree =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export class Settings {
  readonly #file: string
  readonly #values: Tree
  #isSaved = true
  #saving: Promise<void> | undefined

  /** Resolves when the file holds all that was set. */
  get saved(): Promise<void> {
    return this.#saving ?? Promise.resolve()
  }

  constructor(file: string) {
    this.#file = file
    this.#values = read(file)
    mkdirSync(dirname(file), { recursive: true })
    process.once('exit', () => this.finish())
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
    this.#save()
  }

  getAccount(key: string): AccountData | undefined {
    return accountData.safeParse(this.#values[key]).data
  }

  /** Stores an account's secrets; without data the account's entry goes. */
  setAccount(key: string, data: AccountData | undefined): void {
    if (this.#values[key] !== undefined && !this.getAccount(key))
      throw new Error(`"${key}" is a setting, not an account`)
    if (data) this.#values[key] = data
    else Reflect.deleteProperty(this.#values, key)
    this.#save()
  }

  /** Writes at once what is not in the file yet. */
  finish(): void {
    if (this.#isSaved && !this.#saving) return
    const part = `${this.#file}.last`
    try {
      writeFileSync(part, this.#text(), { flush: true })
      renameSync(part, this.#file)
    } catch (error) {
      log.error('The settings could not be saved:', error)
    }
  }

  /** Saves in the background, so that nobody waits for the disk. Changes that come while it is busy go out together. */
  #save(): void {
    this.#isSaved = false
    this.#saving ??= this.#write()
      .catch((error: unknown) => {
        log.error('The settings could not be saved:', error)
        // The changes go out with the next one, or at the end.
        this.#isSaved = false
      })
      .finally(() => (this.#saving = undefined))
  }

  /** A reader finds the old file or the new one, never half of it, whatever happens meanwhile. */
  async #write(): Promise<void> {
    const part = `${this.#file}.part`
    while (!this.#isSaved) {
      this.#isSaved = true
      await writeFile(part, this.#text(), { flush: true })
      await rename(part, this.#file)
    }
  }

  #text(): string {
    return JSON.stringify(this.#values, null, 2)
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
    // The warning below tells of it.
  }
  renameSync(file, `${file}.damaged`)
  log.warn(`The settings were damaged and start afresh; ${file}.damaged keeps the old ones.`)
  return {}
}
