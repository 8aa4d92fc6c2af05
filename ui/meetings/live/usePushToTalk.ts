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
  /** The space bar holds the microphone open. One that was opened by hand stays as it is. */
  let isTalking = false

  function talk(): void {
    if (ownSide.microphoneEnabled) return
    isTalking = true
    void unmuteAudio()
  }

  /** Also after a phone call has taken the microphone, which would give it back open. */
  function stop(): void {
    if (isTalking) void muteAudio()
    isTalking = false
  }

  // Whoever works on another's screen types there.
  useKeyboardShortcut('space', talk, {
    enabled: () => ownSide.pushToTalkEnabled && !screens.hasRemoteControl,
  })
  // Wherever the focus has gone meanwhile, and whatever else is pressed. A Mac doesn't tell of keys let go before Command.
  for (const key of ['space', 'meta'])
    useKeyboardShortcut(key, stop, {
      eventName: 'keyup',
      enabled: () => isTalking || ownSide.pushToTalkEnabled,
      allowInInputs: true,
      actsBehindDialogs: true,
      exact: false,
    })
  // The release goes to another window or to another's screen, or nobody listens to it any more.
  useEventListener(window, 'blur', stop)
  watch(() => screens.hasRemoteControl, stop)
  onBeforeUnmount(stop)
}
