// Page storage for secrets. On the desktop each value is sealed by the operating system before it is stored, since what
// a page stores stays readable in the profile folder even after it was removed. In a browser there is nothing to seal with.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'

const SEALED = 'sealed:'
const SEALING = 'sealing:'
/** Stored in place of a value while this page seals it. The old sealed value may follow behind it. */
const ownMark = `${SEALING}${crypto.randomUUID()}`
const sealedIn = (stored: string | null) => /sealed:.*/.exec(stored ?? '')?.[0] ?? ''

/** On the desktop: the values in clear, as this page knows them. */
const known = new Map<string, string>()

/** The channel on which windows tell each other the values that the system can't seal and that are therefore not stored. */
const windows = desktopAPI && new BroadcastChannel('secrets')
const ASK = 'ask'

/**
 * Reads a value that an earlier run or another window has stored. The notice of it may come late, so the value counts
 * only while it is still the stored one.
 */
async function learn(key: string, stored: string | null, isOpening = false): Promise<void> {
  const isCurrent = () => localStorage.getItem(key) === stored
  if (!desktopAPI || !isCurrent()) return
  if (stored !== null && !stored.startsWith(SEALED) && !stored.startsWith(SEALING)) {
    // A version that sealed nothing has stored this value in clear.
    sealedStorage.setItem(key, stored)
    return
  }
  // The mark may have been left by this page itself before a reload. Nobody is sealing then, and the old value behind
  // it counts.
  const sealed = isOpening || stored?.startsWith(SEALED) ? sealedIn(stored) : ''
  if (!sealed) {
    known.delete(key)
    return
  }
  // If the host can't unseal the value, the user has to sign in, but the program starts.
  const value = await desktopAPI.unsealText(sealed.slice(SEALED.length)).catch(() => '')
  if (value && isCurrent()) known.set(key, value)
}

/**
 * Stores a text in place of the old value. If there is no room for it, the old value is removed all the same, since it
 * must not come back at the next start.
 */
function replace(key: string, text: string): boolean {
  const isStored = pageStorage.setItem(key, text)
  if (!isStored) localStorage.removeItem(key)
  return isStored
}

/** The sealed value; undefined or empty where the system can't seal. */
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

  /**
   * @param isRenewed whether the old value is the same user's. It then stays until the new one is sealed, for a page
   * that is reloaded meanwhile.
   */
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

  /** All keys, also those of values that can't be unsealed, are being sealed by another window, or have found no room. */
  keys: (): string[] => [...pageStorage.keys(), ...known.keys()],
}

/** Makes the stored values known to this page, and keeps them so while other windows change them. */
export async function openSealedStorage(isSecret: (key: string) => boolean): Promise<void> {
  if (!desktopAPI) return
  listenToWindows(isSecret)
  // The page listens before it reads, since another window may change a value meanwhile.
  addEventListener('storage', ({ key, newValue }) => {
    if (key !== null && isSecret(key)) void learn(key, newValue)
  })
  const keys = Object.keys(localStorage).filter(isSecret)
  await Promise.all(keys.map((key) => learn(key, localStorage.getItem(key), true)))
}
