// The user's voice mailbox. Only the PBX's listings change it, also after a move or a delete.
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { clearVoicemailMatchCache, matchCaller } from '#ui/calls/engine/voicemail/callerMatches.ts'
import { abandonFetches } from '#ui/calls/engine/voicemail/recordings.ts'
import { Voicemail } from '#ui/calls/engine/voicemail/voicemail.ts'
import type { VoicemailsReply } from '#ui/session/voicemail.wire.ts'
import { engine } from '#ui/state/engines/engines.ts'

export const useVoicemailStore = defineStore('voicemail', () => {
  /** The urgent ones first. */
  const newVoicemails = shallowRef<Voicemail[]>([])
  const oldVoicemails = shallowRef<Voicemail[]>([])
  const numOfNewVoicemails = computed(() => newVoicemails.value.length)
  const all = () => [...newVoicemails.value, ...oldVoicemails.value]

  /** The marks of all messages that this session has seen; absent before its first listing. */
  let known: Set<string> | undefined
  /** Until then a search would miss the CRMs that are still signing in. */
  let initialMatchDone = false

  function loadVoicemails(lists: Pick<VoicemailsReply, 'new' | 'old' | 'urgent'>): void {
    newVoicemails.value = [
      ...Voicemail.listOf(lists.urgent ?? [], 'urgent'),
      ...Voicemail.listOf(lists.new, 'new'),
    ]
    oldVoicemails.value = Voicemail.listOf(lists.old, 'old')
    if (newVoicemails.value.some(({ mark }) => known?.has(mark) === false))
      engine('notifications')?.notifyVoicemailReceived()
    known ??= new Set()
    for (const { mark } of all()) known.add(mark)
    if (initialMatchDone) void matchAllVoicemails()
  }

  async function matchAllVoicemails(): Promise<void> {
    await Promise.all(all().map(({ callerExtension }) => matchCaller(callerExtension)))
  }

  function clearAllVoicemailData(): void {
    newVoicemails.value = []
    oldVoicemails.value = []
    known = undefined
    initialMatchDone = false
    clearVoicemailMatchCache()
    abandonFetches()
  }

  return {
    newVoicemails,
    oldVoicemails,
    numOfNewVoicemails,
    findVoicemail: (id: string | undefined) => all().find((voicemail) => voicemail.id === id),
    loadVoicemails,
    matchAllVoicemails,
    /** From now on every listing has its callers matched. */
    markInitialMatchDone: () => void (initialMatchDone = true),
    clearAllVoicemailData,
  }
})
