// The browser's storage of texts, made safe against being full: what it doesn't take is kept in memory as long as the page
// lives.

const storage = localStorage
const unstored = new Map<string, string>()

export const pageStorage = {
  getItem: (key: string): string | null => unstored.get(key) ?? storage.getItem(key),

  /** Returns whether the next start will find the value. If not, it will find the one that was stored before. */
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
