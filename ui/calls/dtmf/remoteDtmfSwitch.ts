// Turns the typing of the other party's digits on and off for one call.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { dispatch } from '#ui/state/store.ts'

export function turnOffRemoteDtmf({ call: { uid } }: CallSession): void {
  void dispatch('callmanager/clearRemoteDtmf', { uid })
  desktopAPI?.stopRemoteDtmfWatch()
}

export async function turnOnRemoteDtmf({ call: { uid } }: CallSession): Promise<void> {
  if (!uid || !desktopAPI) return
  if (desktopAPI.platform === 'darwin' && !(await desktopAPI.checkRemoteDtmfAccess())) {
    toast.warning(t('remote-dtmf.accessibility-required'))
    return
  }
  void dispatch('callmanager/enableRemoteDtmf', { uid })
  desktopAPI.startRemoteDtmfWatch()
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}
