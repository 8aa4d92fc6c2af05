// The space bar opens the microphone for as long as it is held.
import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount } from 'vue'
import { useKeyboardShortcut } from '#ui/kit/keys/useKeyboardShortcut.ts'
import { muteAudio, unmuteAudio } from '#ui/meetings/engine/audio/index.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'

export function usePushToTalk(): void {
  const ownSide = useOwnSideStore()
  const screens = useScreensStore()
  const isActive = () => ownSide.pushToTalkEnabled && !ownSide.pausePushToTalkEnabled
  const talk = () => void (isActive() && !ownSide.microphoneEnabled && unmuteAudio())
  const stop = () => void (isActive() && ownSide.microphoneEnabled && muteAudio())

  const enabled = () => ownSide.pushToTalkEnabled
  // Whoever works on another's screen types there.
  useKeyboardShortcut('space', talk, { enabled: () => enabled() && !screens.hasRemoteControl })
  // Wherever the focus has gone meanwhile, and whatever else is pressed.
  useKeyboardShortcut('space', stop, { eventName: 'keyup', enabled, allowInInputs: true, exact: false })
  // The release goes to another window, or nobody listens to it any more.
  useEventListener(window, 'blur', stop)
  onBeforeUnmount(stop)
}
