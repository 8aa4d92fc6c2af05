// What the menu of a chat message offers. What its entries do is in `messageActions.ts`.
import {
  copiedText,
  createThread,
  handleDelete,
  handleEdit,
  handleForward,
  handleInfoClicked,
  handlePin,
  handleReply,
} from '#ui/chat/menus/messageActions.ts'
import { isForwardEnabled, isSettled } from '#ui/chat/messages/messageRules.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'
import type { ContextMenuSlots } from '#ui/widgets/contextMenu/slots.ts'

const isWritten = (message: Message) => message.isTextType || message.isMentionType

/** Whether the user has left the group, or the other party the company. */
const isInactive = ({ group, remote = '' }: ChatSession) =>
  group ? !group.active : store.getters.archivedUsersById.has(remote)

function copyEntry(message: Message): MenuEntry {
  const selection = getSelection()?.toString() ?? ''
  return {
    text: t(selection ? 'chat.copy-selection' : 'chat.copy'),
    icon: 'copy',
    choose: () =>
      navigator.clipboard
        .writeText(copiedText(message, selection))
        .catch(() => toast.error(t('common.copy-failed'))),
  }
}

function plainTextEntry({ id }: Message): MenuEntry {
  const isPlain = store.getters['chat/isPlainTextMessage'](id)
  return {
    text: t(isPlain ? 'chat.show-rich-text' : 'chat.show-plain-text'),
    icon: isPlain ? 'bold' : 'remove-formatting',
    choose: () => dispatch(isPlain ? 'chat/removeFromPlainTextMessages' : 'chat/addToPlainTextMessages', id),
  }
}

/** @param downloadedAs the name of the message's file in the download folder, if it is there */
export function messageEntries(
  { message, bus }: ContextMenuSlots['messageContextMenuData'],
  downloadedAs = '',
): MenuEntry[] {
  const session = store.getters['chat/sessionsById'].get(message.session_id)
  if (!session) return []
  const { features } = store.state.chat
  const isActive = !isInactive(session)
  const isSent = isSettled(message)
  const isGroup = !!session.group
  const isInThread = !!message.thread_id
  const mayReply = features.replyEnabled && isActive && isSent && (!isInThread || features.threadsEnabled)
  const mayStartThread =
    features.threadsEnabled &&
    isGroup &&
    isActive &&
    isSent &&
    isWritten(message) &&
    !message.isThreadParent &&
    !isInThread
  const mayEdit = isActive && isWritten(message) && message.from === store.state.currentUser.user_id
  const mayPin = features.pinMessageEnabled && isActive && isSent && !isInThread
  const hasInfo = features.messageInfoEnabled && isActive && isSent && isGroup

  const entries = entriesOf(
    [
      mayReply && { text: t('chat.reply'), icon: 'reply', choose: () => handleReply(message) },
      mayStartThread && {
        text: t('chat.create-thread'),
        icon: 'messages-square',
        choose: () => createThread(message),
      },
      copyEntry(message),
      !message.isFileType && !message.isVoiceType && plainTextEntry(message),
      isSent &&
        isForwardEnabled(message, features) && {
          text: t('chat.forward'),
          icon: 'forward',
          choose: () => handleForward(message),
        },
      mayEdit && { text: t('common.edit'), icon: 'pencil', choose: () => handleEdit(message) },
      mayPin && { text: t('chat.pin'), icon: 'pin', choose: () => handlePin(message, session) },
      hasInfo && { text: t('chat.info'), icon: 'info', choose: () => handleInfoClicked(message) },
    ],
    [
      features.deleteMessageEnabled &&
        isActive && {
          text: t('common.delete'),
          icon: 'trash',
          isDanger: true,
          choose: () => handleDelete(message, bus),
        },
    ],
    [
      downloadedAs && {
        text: t('chat.show-in-folder'),
        icon: 'folder-open',
        choose: () => desktopAPI?.showFileInFolder(downloadedAs),
      },
    ],
  )
  // Somebody else may delete the message while its menu is open.
  return message.deleted ? entries.map((entry) => ({ ...entry, choose: undefined })) : entries
}
