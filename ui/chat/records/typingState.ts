// Who is typing in one session.
import { markRaw, reactive } from 'vue'

/** A composer says that its user types at most once in this many milliseconds. */
export const TYPING_TIMEOUT = 5000
/** How much later than that the next notice may arrive, in milliseconds. */
const TYPING_TIMEOUT_OFFSET = 2000

interface Typist {
  user_id: string
  timer: ReturnType<typeof setTimeout>
}

export class TypingState {
  readonly session_id: string
  #queue: Typist[] | undefined

  constructor(sessionId: string) {
    this.session_id = sessionId
  }

  /** Oldest first. Reactive by itself, since timers change it, and made late: in most chats nobody ever types. */
  get queue(): Typist[] {
    return (this.#queue ??= reactive([]))
  }

  /** How many are typing. */
  get isTyping(): number {
    return this.queue.length
  }

  get typingUsers(): string[] {
    return this.queue.map(({ user_id }) => user_id)
  }

  push(userId: string): void {
    this.remove(userId)
    const timer = setTimeout(() => this.front(), TYPING_TIMEOUT + TYPING_TIMEOUT_OFFSET)
    this.queue.push({ user_id: userId, timer })
  }

  /** Takes out the one who has typed longest. */
  front(): Typist | undefined {
    const oldest = this.queue.shift()
    clearTimeout(oldest?.timer)
    return oldest
  }

  remove(userId: string): Typist | null {
    const at = this.queue.findIndex(({ user_id }) => user_id === userId)
    const [typist = null] = at < 0 ? [] : this.queue.splice(at, 1)
    clearTimeout(typist?.timer)
    return typist
  }
}

markRaw(TypingState.prototype)
