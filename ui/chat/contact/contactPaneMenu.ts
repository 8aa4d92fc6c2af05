// All that can be done with the colleague of an open chat.
import { pinEntry } from '#ui/chat/menus/conversationEntries.ts'
import { deleteSession } from '#ui/chat/menus/deleteSession.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import {
  accessCodeEntries,
  callEntries,
  callWhenAvailableEntry,
  informationEntry,
  smsEntry,
} from '#ui/contacts/menus/contactEntries.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { BREAKPOINTS } from '#ui/foundation/look/layout.ts'
import { openEmailClient } from '#ui/foundation/system/openEmailClient.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'

export function contactPaneMenu(contact: Contact, chatSession: ChatSession): MenuEntry[] {
  const { extension, email, user_id } = contact
  const isOther = user_id !== store.state.currentUser.user_id
  const hasChat = !store.getters.isChatDisabled
  const isWide = store.state.middlePanelWidth >= BREAKPOINTS.SM
  const isWaiting = store.getters['callmanager/getIsExtensionOnCalledButAlreadyOnACallList'](extension)
  const isInCallWith = store.state.callmanager.callSessions.some(
    ({ incall, call }) => incall && call.connectedNum === extension,
  )
  return entriesOf(
    [
      ...(isOther ? callEntries(contact, { listsMobiles: isWide, hasOwnNumbers: true }) : []),
      (isWaiting || !isInCallWith) && callWhenAvailableEntry(extension),
      isOther && informationEntry(extension),
      smsEntry(contact),
    ],
    [
      hasChat && store.state.chat.features.pinSessionEnabled && pinEntry(chatSession),
      email && { text: t('contacts.send-email'), icon: 'mail', choose: () => openEmailClient(email) },
      ...(isOther ? accessCodeEntries(extension) : []),
    ],
    [
      hasChat &&
        store.state.chat.features.deleteSessionEnabled && {
          text: t('chat.delete-conversation'),
          icon: 'delete',
          isDanger: true,
          choose: () => deleteSession(chatSession.id, 'chat.delete-conversation'),
        },
    ],
  )
}
