// What the menu of the user's own picture, or of a group's icon, offers.
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import type { MenuEntry } from '#ui/widgets/contextMenu/entries.ts'
import { ContextMenuNamePrefix, type ContextMenuSlots } from '#ui/widgets/contextMenu/slots.ts'
import { changeGroupIcon, setGroupIcon } from '#ui/widgets/pictures/groupIcon.ts'
import { handleAvatarFileInput } from '#ui/widgets/pictures/ownAvatar.ts'

function resetEntry(description: string, reset: () => unknown): MenuEntry {
  const text = t('chat.reset-to-default')
  const question = {
    title: text,
    description,
    confirmLabel: t('common.reset'),
    confirmVariant: 'danger',
  } as const
  return {
    text,
    icon: 'rotate-cw',
    choose: async () => (await useConfirmDialog().confirm(question)) && reset(),
  }
}

export function changePictureEntries({
  id,
  dropdownElementId,
}: ContextMenuSlots['changeAvatarContextMenuData']): MenuEntry[] {
  return dropdownElementId === ContextMenuNamePrefix.CHANGE_AVATAR
    ? [
        { text: t('contacts.change-avatar'), icon: 'image', choose: () => handleAvatarFileInput(true) },
        resetEntry(t('contacts.reset-to-default-avatar-modal-message'), () => emitter.emit('reset-avatar')),
      ]
    : [
        { text: t('chat.change-icon'), icon: 'image', choose: () => changeGroupIcon(id) },
        resetEntry(t('chat.reset-to-default-icon-modal-message'), () => setGroupIcon(id, '')),
      ]
}
