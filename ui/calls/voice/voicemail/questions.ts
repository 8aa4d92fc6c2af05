// What the user is asked about a voicemail.
import type { Voicemail } from '#ui/calls/engine/voicemail/voicemail.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

const { confirm } = useConfirmDialog()

export const moveHint = ({ otherFolder }: Voicemail): string =>
  t(otherFolder === 'old' ? 'voicemail.move-to-old-voicemails' : 'voicemail.move-to-new-voicemails')

export const confirmMove = ({ otherFolder, callerName }: Voicemail): Promise<boolean> =>
  confirm({
    title: t('voicemail.move-voicemail-modal-title'),
    about: callerName,
    description: t(
      otherFolder === 'old'
        ? 'voicemail.move-to-old-voicemail-modal-message'
        : 'voicemail.move-to-new-voicemail-modal-message',
    ),
    confirmLabel: t('voicemail.move'),
  })

export const confirmDelete = ({ callerName }: Voicemail): Promise<boolean> =>
  confirm({
    title: t('voicemail.delete-voicemail-modal-title'),
    about: callerName,
    description: t('voicemail.delete-voicemail-modal-message'),
    confirmLabel: t('common.delete'),
    confirmVariant: 'danger',
  })

export const confirmDownload = (): Promise<boolean> =>
  confirm({
    title: t('voicemail.unable-to-decode-audio-data'),
    description: t('voicemail.do-you-want-download-the-file-instead'),
    confirmLabel: t('voicemail.download'),
  })
