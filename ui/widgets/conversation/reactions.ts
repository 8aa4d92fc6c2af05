// The reactions in the order in which they are offered, each with the name of its picture.
import { ReactionType } from '#ui/chat/records/reactions.ts'

export interface NamedReaction {
  id: number
  name: Lowercase<keyof typeof ReactionType>
}

export const reactions = Object.entries(ReactionType).map(
  ([kind, id]) => ({ id, name: kind.toLowerCase() }) as NamedReaction,
)
