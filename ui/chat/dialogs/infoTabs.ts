// Who has seen, got and reacted to a message, as the tabs of its dialog list them.
import type { UserMoment } from '#ui/chat/chat.wire.ts'
import type { MessageInfo } from '#ui/chat/records/reactions.ts'
import { formatNotificationCount } from '#ui/foundation/texts/formatting.ts'
import { t } from '#ui/foundation/internationalisation.ts'

export interface InfoTab {
  title: string
  /** The kind of reaction that the tab lists, if any. Then the title is only their number. */
  reaction?: number
  /** The newest first, each with the reaction that they chose, or 0. */
  users: (UserMoment & { reaction: number })[]
  whenEmpty: string
}

export function infoTabs({ seen, delivered, reacted }: MessageInfo, hasReactions: boolean): InfoTab[] {
  const reactions = hasReactions ? reacted.toSorted((a, b) => b.users.length - a.users.length) : []
  const reactionOf = (id: string) =>
    reactions.find(({ users }) => users.some(({ user_id }) => user_id === id))?.reaction_type ?? 0
  const isCleared = seen.length + delivered.length === 0

  const tab = (title: string, users: UserMoment[], whenEmpty = t('chat.no-contacts')): InfoTab => ({
    title,
    users: users
      .toSorted((a, b) => Number(BigInt(b.timestamp) - BigInt(a.timestamp)))
      .map((user) => ({ ...user, reaction: reactionOf(user.user_id) })),
    whenEmpty: isCleared ? t('chat.seen-and-delivered-information-is-automatically-cleared') : whenEmpty,
  })
  const count = (users: UserMoment[]) => formatNotificationCount(users.length)

  return [
    tab(`${t('chat.seen')} (${count(seen)})`, seen, t('chat.no-contacts-have-seen')),
    tab(`${t('chat.delivered')} (${count(delivered)})`, delivered),
    ...reactions.map(({ reaction_type, users }) => ({
      ...tab(String(count(users)), users),
      reaction: reaction_type,
    })),
  ]
}
