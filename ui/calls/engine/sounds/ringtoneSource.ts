// The address of what rings: the built-in sound, or the user's own file.
import ringSound from '#ui/assets/sounds/ring.mp3'
import { logger } from '#ui/foundation/logger.ts'
import { base64ToBytes } from '#ui/foundation/base64.ts'
import { RingtoneType } from '#ui/foundation/values/ringtone.ts'
import { store } from '#ui/state/store.ts'

/** The caller releases the address when it is done with it. */
export function dataUrlToBlobUrl(dataUrl: string): string {
  const comma = dataUrl.indexOf(',')
  const type = /:([^;]+);/.exec(dataUrl.slice(0, comma))?.[1] ?? 'audio/mpeg'
  const bytes = base64ToBytes(dataUrl.slice(comma + 1))
  return URL.createObjectURL(new Blob([bytes], { type }))
}

/** The user's file is decoded once, not at every ring. */
let custom: { data: string; url: string } | undefined

export function ringtoneSource(): string {
  const { ringtoneType, customRingtoneData } = store.state.preferences.phone
  const data = ringtoneType === RingtoneType.CUSTOM ? customRingtoneData : ''
  if (custom && custom.data !== data) {
    URL.revokeObjectURL(custom.url)
    custom = undefined
  }
  try {
    if (data) custom ??= { data, url: dataUrlToBlobUrl(data) }
  } catch (error) {
    logger.media.error('The custom ringtone is damaged', { error })
  }
  return custom?.url ?? ringSound
}
