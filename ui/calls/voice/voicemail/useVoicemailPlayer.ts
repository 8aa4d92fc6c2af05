// The open voicemail with its audio, and what rows and buttons do with voicemails. The page has the one player, so
// a new listing, which makes all rows anew, doesn't disturb it.
import { useObjectUrl } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { onNewListener } from '#ui/calls/engine/softphone/soundOwner.ts'
import { fetchRecording, type Recording } from '#ui/calls/engine/voicemail/recordings.ts'
import type { Voicemail } from '#ui/calls/engine/voicemail/voicemail.ts'
import { useVoicemailStore } from '#ui/calls/engine/voicemail/voicemailStore.ts'
import { usePlayedMarks } from '#ui/calls/voice/voicemail/playedMarks.ts'
import { confirmDelete, confirmDownload, confirmMove } from '#ui/calls/voice/voicemail/questions.ts'
import { saveForUser } from '#ui/files/localCopies.ts'
import { logger } from '#ui/foundation/logger.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'
import { useAudio } from '#ui/widgets/audio/useAudio.ts'

export type VoicemailPlayer = ReturnType<typeof useVoicemailPlayer>

export function useVoicemailPlayer() {
  const mailbox = useVoicemailStore()
  const { isOpened, setOpened } = usePlayedMarks(session.currentUserId)

  const selectedId = ref<string>()
  const selectedVoicemail = computed(() => mailbox.findVoicemail(selectedId.value))
  const isSelected = ({ id }: Voicemail) => id === selectedId.value

  /** Absent while it is on its way. */
  const recording = shallowRef<Recording>()
  const address = useObjectUrl(() => recording.value?.blob)
  const audio = useAudio(address, { outputDevice: () => store.state.preferences.audio.outputDevice })
  let opening: AbortController | undefined
  let playsWhenReady = false
  let hasFailed = false

  const fetchAudio = ({ id }: Voicemail, unwanted?: AbortSignal) =>
    mailbox.whenListed(id, (listed) => (unwanted?.aborted ? undefined : fetchRecording(listed, unwanted)))

  function close(): void {
    opening?.abort()
    audio.pause()
    selectedId.value = recording.value = undefined
    playsWhenReady = hasFailed = false
  }

  async function open(voicemail: Voicemail): Promise<void> {
    close()
    selectedId.value = voicemail.id
    const { signal } = (opening = new AbortController())
    const fetched = await fetchAudio(voicemail, signal)
    if (signal.aborted) return
    if (fetched) recording.value = fetched
    else close()
  }

  function play(voicemail: Voicemail): void {
    if (!isSelected(voicemail)) void open(voicemail)
    setOpened(voicemail, true)
    if (!recording.value || !address.value) playsWhenReady = true
    else if (audio.failed.value) void offerDownload()
    else void audio.play()
  }

  const isPlaying = (voicemail: Voicemail) => isSelected(voicemail) && audio.playing.value

  async function offerDownload(): Promise<void> {
    const broken = recording.value
    if (broken && (await confirmDownload())) void saveForUser(broken.blob, broken.fileName)
  }

  /** The element and the waveform may both tell of the same failure. */
  function reportFailure(error: unknown): void {
    if (hasFailed) return
    hasFailed = true
    logger.media.error('A voicemail cannot be played', { error: String(error) })
    void offerDownload()
  }

  async function download(voicemail: Voicemail): Promise<void> {
    const file = (isSelected(voicemail) && recording.value) || (await fetchAudio(voicemail))
    if (file) await saveForUser(file.blob, file.fileName)
  }

  function letGo(voicemail: Voicemail): void {
    setOpened(voicemail, false)
    if (isSelected(voicemail)) close()
  }

  async function move(voicemail: Voicemail): Promise<void> {
    if (!(await confirmMove(voicemail))) return
    letGo(voicemail)
    await mailbox.moveVoicemail(voicemail.id)
  }

  async function remove(voicemail: Voicemail): Promise<void> {
    if (!(await confirmDelete(voicemail))) return
    letGo(voicemail)
    await mailbox.deleteVoicemail(voicemail.id)
  }

  onNewListener(() => (playsWhenReady = false))
  watch(address, (loaded) => loaded && playsWhenReady && audio.play())
  watch(audio.failed, (failed) => failed && reportFailure(audio.element.error?.message))
  watch(selectedVoicemail, (voicemail) => voicemail ?? close())
  onScopeDispose(close)

  return {
    audio,
    recording,
    selectedVoicemail,
    isSelected,
    isPlaying,
    isOpened,
    open,
    close,
    play,
    togglePlay: (voicemail: Voicemail) => (isPlaying(voicemail) ? audio.pause() : play(voicemail)),
    callBack: ({ callerExtension }: Voicemail) => emitter.emit('make-call', callerExtension),
    download,
    move,
    remove,
    reportFailure,
  }
}
