// The keys of an open voicemail: the arrows open its neighbours, Space plays and pauses.
import type { Voicemail } from '#ui/calls/engine/voicemail/voicemail.ts'
import type { VoicemailPlayer } from '#ui/calls/voice/voicemail/useVoicemailPlayer.ts'
import { useKeyboardShortcut } from '#ui/kit/keys/useKeyboardShortcut.ts'

const OVERLAYS = '[role="dialog"], [role="menu"], [role="listbox"]'
/**
 * What takes Space for itself. The open row's own button is left out: it has the focus after a click, and would close the
 * voicemail.
 */
const PRESSED_BY_SPACE = 'button:not(.caller[aria-current]), input, [role="checkbox"]'

export function usePlayerKeys(player: VoicemailPlayer, step: (from: Voicemail, by: 1 | -1) => void): void {
  function bind(key: string, takenBy: string, act: (voicemail: Voicemail) => void): void {
    const answer = (event: KeyboardEvent) => {
      const voicemail = player.selectedVoicemail.value
      const isTaken =
        event.defaultPrevented || (event.target instanceof Element && event.target.closest(takenBy))
      if (!voicemail || isTaken) return
      event.preventDefault()
      act(voicemail)
    }
    useKeyboardShortcut(key, answer, { preventDefault: false })
  }

  bind('ArrowDown', OVERLAYS, (voicemail) => step(voicemail, 1))
  bind('ArrowUp', OVERLAYS, (voicemail) => step(voicemail, -1))
  bind('Space', `${OVERLAYS}, ${PRESSED_BY_SPACE}`, player.togglePlay)
}
