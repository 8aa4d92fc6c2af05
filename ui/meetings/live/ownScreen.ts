// What the controls of the own shared screen do. In a browser the browser itself asks what to share.
import { isDesktop } from '#ui/foundation/desktop.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { startCapture, startPresenter, switchShare } from '#ui/meetings/engine/screens/index.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { commit } from '#ui/state/store.ts'

async function chooseSource(screenShareSwitchMode: boolean): Promise<void> {
  useScreensStore().screenShareSwitchMode = screenShareSwitchMode
  commit('meeting/SET_FIELDS', { screenShareModalActive: true })
  await startCapture()
}

export async function shareScreen(): Promise<void> {
  if (useScreensStore().isScreenShared)
    toast.info(t('meeting.there-is-already-a-presenter-in-the-meeting'), { timeout: 5000 })
  else await (isDesktop ? chooseSource(false) : startPresenter())
}

export const shareAnother = (): Promise<void> => (isDesktop ? chooseSource(true) : switchShare())
