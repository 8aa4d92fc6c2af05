// The user's own side of a meeting: microphone, camera and devices, and what they want to see of the others.
import { defineStore } from 'pinia'

export const AudioStates = {
  AudioDisconnected: 'audioDisconnected',
  AudioJoinInProgress: 'audioJoinInProgress',
  AudioJoinSuccess: 'audioJoinSuccess',
  AudioJoinFail: 'audioJoinFailed',
} as const
export type AudioStates = (typeof AudioStates)[keyof typeof AudioStates]

/** Only 'blocked' is for the user to change; a click on the camera asks again after all others. */
export type DevicePermission = 'unknown' | 'accepted' | 'dismissed' | 'in use' | 'not found' | 'blocked'

/** The own pictures lie in `public/`, one that the user has chosen in the page storage. */
export const MeetingVirtualBackground = { NONE: 'none', BLUR: 'blur', CUSTOM: 'custom' } as const

export const useOwnSideStore = defineStore('meetingUser', {
  ends: {
    rest: 'user',
    selectedVideoInputDevice: 'never',
    selectedAudioInputDevice: 'never',
    selectedAudioOutputDevice: 'never',
  },
  state: () => ({
    microphoneEnabled: false,
    /** The user's last wish, also while the camera is being opened. It goes off when the camera can't be had. */
    cameraEnabled: false,
    /** As it is sent, with its background. */
    ownVideo: null as MediaStream | null,
    videoPermission: 'unknown' as DevicePermission,
    /** Also one that the page may not use. */
    hasMicrophone: true,
    videoInputDevices: [] as MediaDeviceInfo[],
    /** Device ids; empty for the system's choice. */
    selectedVideoInputDevice: '',
    selectedAudioInputDevice: '',
    selectedAudioOutputDevice: '',

    audioState: AudioStates.AudioDisconnected as AudioStates,
    /** Nobody hears the user right now, nor the other way round. It comes back by itself. */
    isSoundLost: false,
    pushToTalkEnabled: false,
    noiseSuppressionEnabled: false,

    /** "none", "blur", "custom" or the name of one of our pictures. */
    videoBackgroundEffect: MeetingVirtualBackground.NONE as string,
    incomingVideoEnabled: true,
    hideCarouselOnScreenShare: true,
    reactionsEnabled: true,
    /** Uuids; empty for nobody. */
    pinnedParticipant: '',
    displayedParticipant: '',
  }),
})
