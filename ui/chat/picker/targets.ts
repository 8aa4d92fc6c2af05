// Where something can be sent: a chat that exists, or a colleague.
import { distinctChatName, signOfGroup } from '#ui/chat/engine/text/chatNames.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { distinctName, type Named } from '#ui/state/directory/namesakes.ts'
import { store } from '#ui/state/store.ts'
import type { AvatarProps } from '#ui/widgets/avatar/avatarProps.ts'

export type Target = ChatSession | Contact

export const SELECTION_LIMIT = 10

/** The key of a target. A colleague and the chat with them are two targets. */
export const keyOfTarget = (target: Target): string =>
  target instanceof Contact ? `contact ${target.user_id || target.extension}` : `chat ${target.id}`

export const nameOfTarget = (target: Target): string =>
  target instanceof Contact ? target.name : target.remote_name || (target.group?.name ?? '')

/** What tells a group from others of its name. A colleague has the extension for that. */
export const signOfTarget = (target: Target): string | undefined =>
  target instanceof Contact || !target.group ? undefined : signOfGroup(target)

/** The target's name, together with what tells it from others of that name. */
export const distinctNameOfTarget = (target: Target): string =>
  target instanceof Contact ? distinctName(target) : distinctChatName(target)

/** The name and extension by which a target is found. A group has no extension. */
export const personOfTarget = (target: Target): Named => ({
  name: nameOfTarget(target),
  extension: target instanceof Contact ? target.extension : target.remote_extension,
})

export function avatarOfTarget(target: Target): AvatarProps {
  if (target instanceof Contact) return { contact: target }
  const contact = store.state.contacts?.getByUserId(target.remote ?? '') ?? { name: nameOfTarget(target) }
  return { contact, showGroupAvatar: !!target.group }
}
