// The user's own ringtone: which files will do, and how one is stored.
import { readAsDataUrl } from '#ui/files/localFiles.ts'
import { inMegabytes, UploadLimit } from '#ui/files/uploadLimits.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { dispatch } from '#ui/state/store.ts'

const ALLOWED_AUDIO_EXTENSIONS = ['.mp3', '.wav', '.ogg', '.m4a', '.aac']

/** What the system's file dialog offers. */
export const OFFERED_TYPES = `audio/mpeg,audio/wav,audio/ogg,audio/mp3,audio/x-m4a,audio/aac,${ALLOWED_AUDIO_EXTENSIONS.join()}`

/** Systems differ in the types that they know, so either sign is enough. */
const isSound = ({ name, type }: File) =>
  type.startsWith('audio/') || ALLOWED_AUDIO_EXTENSIONS.some((ending) => name.toLowerCase().endsWith(ending))

/** Gives what went wrong, as a text for the user; the old sound stays then. Empty when all went well. */
export async function saveRingtoneFile(file: File): Promise<string> {
  if (!isSound(file)) return t('preferences.ringtone-invalid-format')
  if (file.size > UploadLimit.RINGTONE)
    return t('preferences.ringtone-file-too-large', { maxSize: `${inMegabytes(UploadLimit.RINGTONE)} MB` })
  const data = await readAsDataUrl(file).catch(() => '')
  if (!data) return t('preferences.ringtone-read-failed')
  return (await isPlayable(file)) ? save(data, file.name) : t('preferences.ringtone-playback-failed')
}

/** A name and a type say little about what is inside, and a call would come in silently. */
async function isPlayable(file: File): Promise<boolean> {
  const address = URL.createObjectURL(file)
  const sound = new Audio(address)
  sound.muted = true
  try {
    await sound.play()
    return true
  } catch {
    return false
  } finally {
    sound.pause()
    URL.revokeObjectURL(address)
  }
}

/** Answers as `saveRingtoneFile` does. */
export const removeRingtoneFile = (): Promise<string> => save('', '')

async function save(data: string, name: string): Promise<string> {
  try {
    await dispatch('preferences/setCustomRingtone', { data, name })
    return ''
  } catch (error) {
    logger.app.error('Failed to save custom ringtone:', { error })
    return t('preferences.ringtone-save-failed')
  }
}
