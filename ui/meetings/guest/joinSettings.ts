// What a guest has entered and chosen, as this browser remembers it. The address of an invitation goes before it.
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
  /** A data address. */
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

/** Whether it goes before what the browser remembers. */
export const isTabRemembered = (): boolean => sessionStorage.getItem(KEY) !== null

/**
 * Without the picture where the storage is full, and not at all where there is none.
 * @param isForTab any web page can lead here as whomever it names, which must not replace what the guest has entered
 */
export function saveJoinSettings(settings: JoinSettings, isForTab = false): void {
  if (!isForTab) sessionStorage.removeItem(KEY)
  for (const kept of [settings, { ...settings, avatarToRemember: '' }])
    try {
      const storage = isForTab ? sessionStorage : localStorage
      storage.setItem(KEY, JSON.stringify(kept))
      return
    } catch {
      // The next one is smaller.
    }
}

/** What the address of the page says; its fragment, "#?number=…", goes before its query. */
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
