// The page storage for what the program works with: what a full one doesn't take lasts as long as the page.

const storage = localStorage
const unstored = new Map<string, string>()

export const pageStorage = {
  getItem: (key: string): string | null => unstored.get(key) ?? storage.getItem(key),

  /** Gives whether the next start will find it; if not, that finds what was stored before. */
  setItem(key: string, value: string): boolean {
    try {
      storage.setItem(key, value)
      unstored.delete(key)
      return true
    } catch {
      unstored.set(key, value)
      return false
    }
  },

  removeItem(key: string): void {
    unstored.delete(key)
    storage.removeItem(key)
  },

  keys: (): string[] => [...Object.keys(storage), ...unstored.keys()],
}
