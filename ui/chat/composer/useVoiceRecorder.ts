// Records a voice message: from the microphone to the file that is sent. The microphone is let go on every way out.
import { useIntervalFn } from '@vueuse/core'
import { v1 as timeBasedUuid } from 'uuid'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { softphone } from '#ui/calls/engine/softphone/softphone.ts'
import { AudioConverter } from '#ui/chat/files/audioConverter.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { store } from '#ui/state/store.ts'

const LONGEST_RECORDING_S = 120
const SAMPLE_RATE = 48_000

type Stage =
  | { name: 'idle' | 'asking' | 'preparing' }
  | { name: 'recording'; recorder: MediaRecorder }
  /** The preview plays the sound as it was recorded. */
  | { name: 'ready'; sound: Blob; converted: Blob }

function openMicrophone(): Promise<MediaStream> {
  const { inputDevice } = store.state.preferences.audio
  const audio = { sampleRate: SAMPLE_RATE, ...(inputDevice && { deviceId: { exact: inputDevice } }) }
  return navigator.mediaDevices.getUserMedia({ audio })
}

const release = (stream?: MediaStream) => stream?.getTracks().forEach((track) => track.stop())

export function useVoiceRecorder(onSend: (file: File) => void) {
  const stage = shallowRef<Stage>({ name: 'idle' })
  const recorderTime = ref(0)
  const micPermissionDenied = ref(false)
  let pendingSend = false
  /** Counts the recordings that were given up: what comes late of one changes nothing. */
  let discarded = 0

  const clock = useIntervalFn(() => ++recorderTime.value >= LONGEST_RECORDING_S && finish(), 1000, {
    immediate: false,
  })

  async function start(): Promise<void> {
    if (stage.value.name !== 'idle') return
    const take = discarded
    const isWanted = () => take === discarded
    let stream: MediaStream | undefined
    stage.value = { name: 'asking' }
    try {
      stream = await openMicrophone()
      micPermissionDenied.value = false
      if (isWanted()) record(stream, isWanted)
      else release(stream)
    } catch (error) {
      release(stream)
      logger.chat.error('Error accessing microphone', { error: String(error) })
      micPermissionDenied.value = error instanceof DOMException && error.name === 'NotAllowedError'
      toast.error(t(micPermissionDenied.value ? 'chat.mic-permission-denied' : 'chat.mic-unavailable'))
      discard()
    }
  }

  function record(stream: MediaStream, isWanted: () => boolean): void {
    const converter = AudioConverter.getInstance()
    const recorder = new MediaRecorder(stream)
    // It comes once, at the end; also when the microphone is unplugged.
    recorder.addEventListener('dataavailable', ({ data: sound }) => {
      if (!isWanted()) return
      finish()
      converter.convert(sound).then(
        ({ blob: converted }) => {
          if (!isWanted()) return
          stage.value = { name: 'ready', sound, converted }
          if (pendingSend) send()
        },
        (error: unknown) => {
          logger.chat.error('Error during audio processing or conversion', { error: String(error) })
          if (!isWanted()) return
          toast.error(t('chat.voice-conversion-failed'))
          discard()
        },
      )
    })
    recorder.start()
    stage.value = { name: 'recording', recorder }
    recorderTime.value = 0
    clock.resume()
  }

  /** Stops and keeps what was recorded. */
  function finish(): void {
    if (stage.value.name !== 'recording') return
    const { recorder } = stage.value
    stage.value = { name: 'preparing' }
    clock.pause()
    recorder.stop()
    release(recorder.stream)
  }

  function discard(): void {
    discarded++
    finish()
    pendingSend = false
    stage.value = { name: 'idle' }
  }

  /** One that isn't ready yet goes when it is. */
  function send(): void {
    pendingSend = true
    finish()
    if (stage.value.name !== 'ready') return
    onSend(new File([stage.value.converted], `voice_${timeBasedUuid()}.ogg`, { type: 'audio/ogg' }))
    discard()
  }

  onScopeDispose(softphone.emitter.on('call-invite', finish))
  onScopeDispose(softphone.emitter.on('call-answer', finish))
  onScopeDispose(discard)

  const isActive = computed(() => stage.value.name !== 'idle' && stage.value.name !== 'asking')
  return { stage, isActive, recorderTime, micPermissionDenied, start, finish, discard, send }
}

export type VoiceRecorder = ReturnType<typeof useVoiceRecorder>
