// The sound of a voice message in a form that the page can play: from the cache, or downloaded and put there.
import { AudioConverter } from '#ui/chat/files/audioConverter.ts'
import { FileSharingModule, transferOf } from '#ui/files/fileSharing.ts'
import type { FileRecord } from '#ui/files/records/fileRecord.ts'
import { logger } from '#ui/foundation/logger.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { isAudioTypePlayable } from '#ui/widgets/audio/useAudio.ts'

/** Makes a sound playable. One that can't be converted comes back as it is, since it may still play. */
async function convertToWav(sound: Blob): Promise<Blob> {
  try {
    return (await AudioConverter.getInstance().convert(sound, 'audio/wav')).blob
  } catch (error) {
    logger.chat.error('Error during audio conversion', { error: String(error) })
    return sound
  }
}

function download(messageId: string, file: FileRecord): Promise<Blob> {
  const running = transferOf(messageId)
  return running?.kind === 'download' ? running.result : FileSharingModule.download(file, messageId)
}

/** Gives the sound itself and not its address in the cache, which is revoked once twenty others have come. */
export async function voiceSound(messageId: string, file: FileRecord): Promise<Blob> {
  const cached = () => store.getters['chat/getVoiceMessageById'](messageId)
  const address = cached()
  if (address) return (await fetch(address)).blob()
  const original = file.content instanceof Blob ? file.content : await download(messageId, file)
  const sound = !original.type || isAudioTypePlayable(original.type) ? original : await convertToWav(original)
  if (!cached()) void dispatch('chat/cacheVoiceMessage', { id: messageId, url: URL.createObjectURL(sound) })
  return sound
}
