// Which voicemails the user has played on this computer. The PBX doesn't know.
import { reactive } from 'vue'
import type { Voicemail } from '#ui/calls/engine/voicemail/voicemail.ts'
import { parseJson } from '#ui/foundation/checks.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'

export function usePlayedMarks(userId: string) {
  const key = `opened-voicemails-${userId}`
  const stored = parseJson(pageStorage.getItem(key))
  const openedVoicemails = reactive(new Set<unknown>(Array.isArray(stored) ? stored : []))

  return {
    isOpened: ({ mark }: Voicemail): boolean => openedVoicemails.has(mark),
    setOpened: ({ mark }: Voicemail, isOpened: boolean): void => {
      if (isOpened) openedVoicemails.add(mark)
      else openedVoicemails.delete(mark)
      pageStorage.setItem(key, JSON.stringify([...openedVoicemails]))
    },
  }
}
