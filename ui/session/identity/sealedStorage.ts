// Page storage for secrets. On the desktop each value is sealed by the operating system before it is stored, since what
// a page stores stays readable in the profile folder even after it was removed. In a browser there is nothing to seal with.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'

const SEALED = 'sealed:'
const SEALING = 'sealing:'
/** Stands in the place of a value that this page is sealing; behind it may stand the sealed one that it replaces. */
const ownMark = `${SEALING}${crypto.randomUUID()}`
const sealedIn = (stored: string | null) => /sealed:.*/.exec(stored ?? '')?.[0] ?? ''

/** On the desktop: the values in clear, as this page knows them. */
const known = new Map<string, string>()

/** By which windows tell each other what the system can't seal, and so nobody stores. */
const windows = desktopAPI && new BroadcastChannel('secrets')
const ASK = 'ask'

/** Reads what earlier runs and other windows have stored. What they tell may be late: only what still stands there counts. */
async function learn(key: string, stored: string | null, isOpening = false): Promise<void> {
  const isCurrent = () => localStorage.getItem(key) === stored
  if (!desktopAPI || !isCurrent()) return
  if (stored !== null && !stored.startsWith(SEALED) && !stored.startsWith(SEALING)) {
    // From before values were sealed.
    sealedStorage.setItem(key, stored)
    return
  }
  // Whoever was sealing may have been this page, before it was loaded anew.
  const sealed = isOpening || stored?.startsWith(SEALED) ? sealedIn(stored) : ''
  if (!sealed) {
    known.delete(key)
    return
  }
  // A host that can't tell costs the user a sign-in, not the start of the program.
  const value = await desktopAPI.unsealText(sealed.slice(SEALED.length)).catch(() => '')
  if (value && isCurrent()) known.set(key, value)
}

/** For what must not come back at the next start, whether or not there is room for what takes its place. */
function replace(key: string, text: string): boolean {
  const isStored = pageStorage.setItem(key, text)
  if (!isStored) localStorage.removeItem(key)
  return isStored
}

/** Undefined or empty where the system can't. */
async function seal(value: string): Promise<string | undefined> {
  try {
    return await desktopAPI?.sealText(value)
  } catch {
    return undefined
  }
}

async function store(key: string, value: string, isRenewed: boolean): Promise<void> {
  if (!value) {
    pageStorage.removeItem(key)
    return
  }
  const replaced = isRenewed ? sealedIn(localStorage.getItem(key)) : ''
  replace(key, ownMark + replaced)
  const sealed = await seal(value)
  if (known.get(key) !== value || (sealed && replace(key, SEALED + sealed))) return
  replace(key, ownMark)
  windows?.postMessage({ [key]: value })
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
  getItem: (key: string): string | null => (desktopAPI ? (known.get(key) ?? null) : pageStorage.getItem(key)),

  /** @param isRenewed what is there is the same user's, who goes on with it if the page is loaded anew in this moment */
  setItem(key: string, value: string, isRenewed = false): void {
    if (!desktopAPI) {
      replace(key, value)
      return
    }
    known.set(key, value)
    void store(key, value, isRenewed)
  },

  removeItem(key: string): void {
    known.delete(key)
    pageStorage.removeItem(key)
  },

  /** Also of what can't be unsealed, is being sealed by another window, or has found no room. */
  keys: (): string[] => [...pageStorage.keys(), ...known.keys()],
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
  await Promise.all(keys.map((key) => learn(key, localStorage.getItem(key), true)))
}
