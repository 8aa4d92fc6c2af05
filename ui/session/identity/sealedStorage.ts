// Page storage for secrets. On the desktop each value is sealed by the operating system before it is stored, since what
// a page stores stays readable in the profile folder even after it was removed. In a browser there is nothing to seal with.
import { desktopAPI } from '#ui/foundation/desktop.ts'

const SEALED = 'sealed:'
const SEALING = 'sealing:'
/** Stands in the place of a value that this page is sealing. */
const ownMark = `${SEALING}${crypto.randomUUID()}`

/** On the desktop: the values in clear, as this page knows them. */
const known = new Map<string, string>()

/** By which windows tell each other what the system can't seal, and so nobody stores. */
const windows = desktopAPI && new BroadcastChannel('secrets')
const ASK = 'ask'

/** Reads what earlier runs and other windows have stored. What they tell may be late: only what still stands there counts. */
async function learn(key: string, stored: string | null): Promise<void> {
  const isCurrent = () => localStorage.getItem(key) === stored
  if (!desktopAPI || !isCurrent()) return
  if (stored === null || stored.startsWith(SEALING)) {
    known.delete(key)
    return
  }
  if (!stored.startsWith(SEALED)) {
    // From before values were sealed.
    sealedStorage.setItem(key, stored)
    return
  }
  // A host that can't tell costs the user a sign-in, not the start of the program.
  const value = await desktopAPI.unsealText(stored.slice(SEALED.length)).catch(() => '')
  if (value && isCurrent()) known.set(key, value)
}

async function store(key: string, value: string): Promise<void> {
  // What was there before must not come back at the next start.
  if (value) localStorage.setItem(key, ownMark)
  else localStorage.removeItem(key)
  const sealed = value && (await desktopAPI?.sealText(value))
  if (!value || known.get(key) !== value) return
  if (sealed) localStorage.setItem(key, SEALED + sealed)
  else windows?.postMessage({ [key]: value })
}

function listenToWindows(isSecret: (key: string) => boolean): void {
  windows?.addEventListener('message', ({ data }: MessageEvent<typeof ASK | Record<string, string>>) => {
    if (data === ASK) {
      const unstored = [...known].filter(([key]) => !localStorage.getItem(key)?.startsWith(SEALED))
      if (unstored.length > 0) windows.postMessage(Object.fromEntries(unstored))
    } else for (const [key, value] of Object.entries(data)) if (isSecret(key)) known.set(key, value)
  })
  windows?.postMessage(ASK)
}

export const sealedStorage = {
  getItem: (key: string): string | null =>
    desktopAPI ? (known.get(key) ?? null) : localStorage.getItem(key),

  setItem(key: string, value: string): void {
    if (!desktopAPI) {
      localStorage.setItem(key, value)
      return
    }
    known.set(key, value)
    void store(key, value)
  },

  removeItem(key: string): void {
    known.delete(key)
    localStorage.removeItem(key)
  },

  /** Also of what can't be unsealed, or is being sealed by another window. */
  keys: (): string[] => Object.keys(localStorage),
}

/** Makes the stored values known to this page, and keeps them so while other windows change them. */
export async function openSealedStorage(isSecret: (key: string) => boolean): Promise<void> {
  if (!desktopAPI) return
  listenToWindows(isSecret)
  // First, for they may change while they are read.
  addEventListener('storage', ({ key, newValue }) => {
    if (key !== null && isSecret(key)) void learn(key, newValue)
  })
  const keys = Object.keys(localStorage).filter(isSecret)
  await Promise.all(keys.map((key) => learn(key, localStorage.getItem(key))))
}
