// What the menus of a conversation and of a message offer: to delete it, where the PBX allows that.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { distinctNameOfConversation } from '#ui/sms/engine/naming.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'
import { store } from '#ui/state/store.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'

/**
 * Both deletions below wait for this answer and go ahead only if it is truthy. `about` names what
 * would be deleted, and the entry for a message passes none.
 */
const confirmDeletion = (title: MessageKey, description: MessageKey, about?: string) =>
  useConfirmDialog().confirm({
    title: t(title),
    about,
    description: t(description),
    confirmLabel: t('common.delete'),
    confirmVariant: 'danger',
  })

export async function askToDeleteConversation(id: string): Promise<void> {
  // The conversation is looked up only for its name in the question. If the state has none under
  // this id, the question is asked without a name, and a confirmed deletion still goes by the id.
  const conversation = store.getters['sms/getConversation'](id)
  if (
    await confirmDeletion(
      'sms.delete-sms-conversation',
      'sms.are-you-sure-you-want-to-delete-this-conversation',
      conversation && distinctNameOfConversation(conversation),
    )
  )
    SmsAPI.deleteSession(id)
}

/**
 * The flag is read when the entries are built, not when one is chosen, so a list that is already
 * built doesn't follow a later change.
 */
export const smsConversationEntries = (id: string): MenuEntry[] =>
  entriesOf([
    store.getters['sms/getConfigurationFlags']('delete_conversation') && {
      text: t('common.delete'),
      icon: 'trash',
      isDanger: true,
      choose: () => askToDeleteConversation(id),
    },
  ])

export const smsMessageEntries = (message: { sessionId: string; messageId: string }): MenuEntry[] =>
  entriesOf([
    store.getters['sms/getConfigurationFlags']('delete_message') && {
      text: t('chat.delete-message-modal-title'),
      icon: 'trash',
      isDanger: true,
      async choose() {
        // The message is handed on whole, since the deletion takes the conversation's id together
        // with the message's own.
        if (await confirmDeletion('chat.delete-message-modal-title', 'sms.delete-message-modal-message'))
          SmsAPI.deleteMessage(message)
      },
    },
  ])
