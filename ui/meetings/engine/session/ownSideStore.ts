// The user's own side of a meeting: microphone, camera and devices, and what they want to see of the others.
import { defineStore } from 'pinia'

export const AudioStates = {
  AudioDisconnected: 'audioDisconnected',
  AudioJoinInProgress: 'audioJoinInProgress',
  AudioJoinSuccess: 'audioJoinSuccess',
  AudioJoinFail: 'audioJoinFailed',
} as const
export type AudioStates = (typeof AudioStates)[keyof typeof AudioStates]

/**
 * What is known of a permission. Only 'blocked' has to be changed in the browser's settings; in all other cases a click on
 * the camera asks again.
 */
export type DevicePermission = 'unknown' | 'accepted' | 'dismissed' | 'in use' | 'not found' | 'blocked'

/**
 * The effects beside the program's pictures in `public/`, which go by their names. A picture that the user has chosen is
 * in the page storage.
 */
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
    /** Whether the user wants the camera on, also while it is being opened. It goes off when the camera can't be had. */
    cameraEnabled: false,
    /** The user's picture as it is sent, with its background. */
    ownVideo: null as MediaStream | null,
    videoPermission: 'unknown' as DevicePermission,
    /** Whether there is a microphone, even one that the page may not use. */
    hasMicrophone: true,
    videoInputDevices: [] as MediaDeviceInfo[],
    /** The chosen devices' ids; empty for the system's choice. */
    selectedVideoInputDevice: '',
    selectedAudioInputDevice: '',
    selectedAudioOutputDevice: '',

    audioState: AudioStates.AudioDisconnected as AudioStates,
    /** Whether the sound is interrupted, so that nobody hears the user, nor the user them. It comes back by itself. */
    isSoundLost: false,
    pushToTalkEnabled: false,
    noiseSuppressionEnabled: false,

    /** "none", "blur", "custom" or the name of one of the program's pictures. */
    videoBackgroundEffect: MeetingVirtualBackground.NONE as string,
    incomingVideoEnabled: true,
    hideCarouselOnScreenShare: true,
    reactionsEnabled: true,
    /** The participants' uuids; empty for nobody. */
    pinnedParticipant: '',
    displayedParticipant: '',
  }),
})
