// The warning that the softphone can't work for this account. No toast outlives the session.
import { onScopeDispose, watch } from 'vue'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { store } from '#ui/state/store.ts'

const WEBRTC_WARNING = 'webrtc-warning-toast'

export function useSessionToasts(): void {
  watch(
    () => store.state.isWebRTCEnabled === false,
    (isOff) => {
      if (isOff) toast.error(t('audio.webrtc-warning'), { id: WEBRTC_WARNING, timeout: Infinity })
      else toast.dismiss(WEBRTC_WARNING)
    },
    { immediate: true },
  )
  onScopeDispose(() => toast.clear())
}
