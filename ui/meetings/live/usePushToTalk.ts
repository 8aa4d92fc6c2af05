// The space bar opens the microphone for as long as it is held.
import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount, watch } from 'vue'
import { useKeyboardShortcut } from '#ui/kit/keys/useKeyboardShortcut.ts'
import { muteAudio, unmuteAudio } from '#ui/meetings/engine/audio/index.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'

export function usePushToTalk(): void {
  const ownSide = useOwnSideStore()
  const screens = useScreensStore()
  /** Whether the space bar holds the microphone open. A microphone that was opened by hand stays as it is. */
  let isTalking = false

  function talk(): void {
    if (ownSide.microphoneEnabled) return
    isTalking = true
    void unmuteAudio()
  }

  /** Mutes the user, even after a phone call has taken the microphone, or the call would give it back open. */
  function stop(): void {
    if (isTalking) void muteAudio()
    isTalking = false
  }

  // Whoever works on another's screen types there, so the space bar doesn't talk.
  useKeyboardShortcut('space', talk, {
    enabled: () => ownSide.pushToTalkEnabled && !screens.hasRemoteControl,
  })
  // The release counts wherever the focus is by then, and whatever else is pressed. A Mac tells of no key that is let go
  // before Command, so letting go of Command counts, too.
  for (const key of ['space', 'meta'])
    useKeyboardShortcut(key, stop, {
      eventName: 'keyup',
      enabled: () => isTalking || ownSide.pushToTalkEnabled,
      allowInInputs: true,
      actsBehindDialogs: true,
      exact: false,
    })
  // In these cases the release of the key won't be heard here, so the microphone closes at once.
  useEventListener(window, 'blur', stop)
  watch(() => screens.hasRemoteControl, stop)
  onBeforeUnmount(stop)
}
