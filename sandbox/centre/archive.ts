// Conversations that have ended. Those of the demo's last year are made up when somebody first asks for them, the same
// in every run, so that no record of the PBX has to hold them.
import { pastConversations } from './demo/past.ts'
import type { Conversation } from './conversation.ts'

export class Archive {
  /** In the order in which they ended. */
  #ended: Conversation[] | undefined

  get all(): readonly Conversation[] {
    return (this.#ended ??= pastConversations())
  }

  add(conversation: Conversation): void {
    this.#ended = [...this.all, conversation]
  }

  find(id: string): Conversation | undefined {
    return this.all.find((conversation) => conversation.id === id)
  }

  /** In place of the demo's. */
  startWith(ended: Conversation[]): void {
    this.#ended = ended
  }
}
