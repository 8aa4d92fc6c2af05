// The warnings that the softphone can't work for this account, or can't ring yet, and the end of all toasts with the
// user. A lost link leaves the toasts that tell what has happened, even in the same moment: whatever ends with the link
// takes back its own.
import { onScopeDispose, watch } from 'vue'
import { askForSound, isSoundRefused } from '#ui/calls/engine/sounds/refusedSound.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { shouldReconnect } from '#ui/session/identity/reconnect.ts'
import { store } from '#ui/state/store.ts'

const WEBRTC_WARNING = 'webrtc-warning-toast'
const SILENCE_WARNING = 'silence-warning-toast'

onEnd('user', () => toast.clear())

export function useSessionToasts(): void {
  watch(
    () => store.state.isWebRTCEnabled === false,
    (isOff) => {
      if (isOff) toast.error(t('audio.webrtc-warning'), { id: WEBRTC_WARNING, timeout: Infinity })
      else toast.dismiss(WEBRTC_WARNING)
    },
    { immediate: true },
  )
  watch(
    () => isSoundRefused.value && store.state.isWebRTCEnabled !== false,
    (isSilent) => {
      if (isSilent) toast.warning(t('audio.silent-until-click'), { id: SILENCE_WARNING, timeout: Infinity })
      else toast.dismiss(SILENCE_WARNING)
    },
    { immediate: true },
  )
  askForSound()
  onScopeDispose(() => {
    if (shouldReconnect()) for (const id of [WEBRTC_WARNING, SILENCE_WARNING]) toast.dismiss(id)
    else toast.clear()
  })
}
