// Catches what the user goes on typing when control over a shared screen ends: the rest of the sentence must do nothing
// here, where an "m" would open the microphone.
import { useEventListener } from '@vueuse/core'
import { claimKey } from '#ui/kit/keys/claimKey.ts'
import { focusedTextField } from '#ui/kit/keys/useKeyboardShortcut.ts'
import { useSettledKeys } from '#ui/kit/keys/useSettledKeys.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'

export function useEndOfControl(): void {
  const screens = useScreensStore()
  const keys = useSettledKeys(() => (screens.hasRemoteControl ? 'screen' : undefined))
  useEventListener(
    window,
    'keydown',
    (event) => {
      if (!screens.hasRemoteControl && !focusedTextField() && !keys.takesNextInRow()) claimKey(event)
    },
    { capture: true },
  )
}
