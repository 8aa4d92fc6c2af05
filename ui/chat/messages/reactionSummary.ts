// What stands beside a message that has reactions, and whether the user may react to it.
import type { ReactionInfo } from '#ui/chat/chat.wire.ts'

export interface ReactionSetting {
  isGroup: boolean
  /** The group was left, or the other party is no longer in the directory. */
  isInactive: boolean
  isOwnMessage: boolean
}

/** In the result, kinds and the count are 0 where they aren't shown. */
export function reactionSummary(
  info: Required<ReactionInfo>,
  { isGroup, isInactive, isOwnMessage }: ReactionSetting,
) {
  const { reaction_count: count, my_reaction_type: own, reaction_type: latest } = info
  const hasOthers = count > (own ? 1 : 0)
  return {
    mayReact: !isInactive && (isGroup || !isOwnMessage),
    own,
    latest: hasOthers && latest !== own ? latest : 0,
    count: isGroup && hasOthers ? count : 0,
  }
}
