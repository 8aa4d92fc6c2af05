// What a guest has entered and chosen, as this browser remembers it. What the address of an invitation says is used before
// it.
import { hasTexts, isRecord, parseRecord, textOrEmpty } from '#ui/foundation/checks.ts'

const KEY = 'externalParticipantSettings'

interface RememberedDevice {
  deviceId: string | null
  label: string | null
}

export interface JoinSettings {
  meetingDetails: { meetingNumber: string; email: string; displayName: string }
  videoDeviceToRemember?: RememberedDevice | undefined
  audioInputToRemember?: RememberedDevice | undefined
  audioOutputToRemember?: RememberedDevice | undefined
  rememberMicrophoneEnabled: boolean
  rememberCameraEnabled: boolean
  /** The guest's picture as a data address. */
  avatarToRemember: string
  videoEffectToRemember: string
}

const readDevice = (value: unknown) => (hasTexts(value, 'deviceId', 'label') ? value : undefined)

export function readJoinSettings(): JoinSettings {
  const saved = parseRecord(sessionStorage.getItem(KEY) ?? localStorage.getItem(KEY)) ?? {}
  const details = isRecord(saved.meetingDetails) ? saved.meetingDetails : {}
  const picture = textOrEmpty(saved.avatarToRemember)
  return {
    meetingDetails: {
      meetingNumber: textOrEmpty(details.meetingNumber),
      email: textOrEmpty(details.email),
      displayName: textOrEmpty(details.displayName),
    },
    videoDeviceToRemember: readDevice(saved.videoDeviceToRemember),
    audioInputToRemember: readDevice(saved.audioInputToRemember),
    audioOutputToRemember: readDevice(saved.audioOutputToRemember),
    rememberMicrophoneEnabled: saved.rememberMicrophoneEnabled === true,
    rememberCameraEnabled: saved.rememberCameraEnabled === true,
    avatarToRemember: picture.startsWith('data:image/') ? picture : '',
    videoEffectToRemember: textOrEmpty(saved.videoEffectToRemember),
  }
}

/** Whether this tab has settings of its own, which are used before those that the browser remembers. */
export const isTabRemembered = (): boolean => sessionStorage.getItem(KEY) !== null

/**
 * Saves the settings. Where the storage is full they are saved without the picture, and where there is none not at all.
 * @param isForTab keeps the settings to this tab: any web page can lead here under any name, and that must not replace
 * what the guest has entered
 */
export function saveJoinSettings(settings: JoinSettings, isForTab = false): void {
  if (!isForTab) sessionStorage.removeItem(KEY)
  for (const kept of [settings, { ...settings, avatarToRemember: '' }])
    try {
      const storage = isForTab ? sessionStorage : localStorage
      storage.setItem(KEY, JSON.stringify(kept))
      return
    } catch {
      // The settings didn't fit, and the next try is without the picture.
    }
}

/** Reads what the address of the page says. Its fragment, as in "#?number=4711", is used before its query. */
export function readInvitation({ search, hash }: Pick<Location, 'search' | 'hash'>) {
  const [query, fragment] = [new URLSearchParams(search), new URLSearchParams(hash.slice(2))]
  const read = (name: string) => fragment.get(name) ?? query.get(name) ?? ''
  return {
    meetingNumber: read('number'),
    email: read('email'),
    displayName: read('displayName'),
    autoJoin: read('autoJoin') === 'true',
  }
}
