// Names a chat so that nobody takes it for another one: colleagues by the extension, groups by how many are in them.
import { computed, toRaw } from 'vue'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { distinctName } from '#ui/state/directory/namesakes.ts'
import { store } from '#ui/state/store.ts'

const keyOf = ({ name = '' }: ChatSession) => name.trim().toLowerCase()

/**
 * Which chats are groups is read behind Vue's proxies, since there may be thousands of chats with one colleague each.
 */
const groupsByName = computed(() =>
  Map.groupBy(
    store.state.chat.sessions.filter((session) => toRaw(session).group),
    keyOf,
  ),
)

/** What the header of a group says: how many are in it, or that the user isn't. */
export function statusOfGroup({ group }: ChatSession, memberCount = group?.participant_count): string {
  if (!group?.active) return t('chat.you-are-not-a-member')
  return memberCount ? `${memberCount} ${t('common.participant', memberCount)}` : ''
}

/**
 * What tells a group from others of its name: how many are in it or, if another has as many, its admin. Empty where the
 * name is enough.
 */
export function signOfGroup(session: ChatSession): string {
  const namesakes = session.group ? (groupsByName.value.get(keyOf(session)) ?? []) : []
  const others = namesakes.filter(({ id }) => id !== session.id)
  if (others.length === 0) return ''
  const status = statusOfGroup(session)
  const admin = store.getters.getContactByUserId(session.group?.admin ?? '')
  const isAlike = others.some((other) => statusOfGroup(other) === status)
  return isAlike && admin ? distinctName(admin) : status
}

/**
 * The chat's name, with what tells it from others of that name. Empty for somebody whom the directory has never known.
 */
export function distinctChatName(session: ChatSession): string {
  const sign = signOfGroup(session)
  if (session.group) return sign ? `${session.name} (${sign})` : (session.name ?? '')
  const colleague = store.getters.getContactByUserId(session.remote ?? '')
  return colleague ? distinctName(colleague) : ''
}
