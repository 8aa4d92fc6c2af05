// The tick boxes of the meeting page, card by card.

export const meetingSwitches = {
  joining: [
    {
      field: 'showMeetingJoinLink',
      action: 'preferences/setShowMeetingJoinLink',
      text: 'preferences.show-meeting-join-link-in-chat',
    },
    {
      field: 'turnOffMeetingCamera',
      action: 'preferences/setTurnOffMeetingCamera',
      text: 'preferences.turn-off-camera-on-auto-join',
    },
    {
      field: 'hideCarouselOnScreenSharingPreference',
      action: 'preferences/setHideCarouselOnScreenSharingPreference',
      text: 'preferences.hide-carousel',
    },
    {
      field: 'muteMeetingMicrophone',
      action: 'preferences/setMuteMeetingMicrophone',
      text: 'preferences.mute-microphone-on-auto-join',
    },
    {
      field: 'noiseSuppression',
      action: 'preferences/setNoiseSuppression',
      text: 'preferences.enable-noise-suppression',
    },
    {
      field: 'soundNotificationRaiseHand',
      action: 'preferences/setSoundNotificationRaiseHand',
      text: 'preferences.play-sound-notification-raise-hand',
    },
  ],
  reminder: [
    {
      field: 'scheduledMeetingNotification',
      action: 'preferences/setShowScheduledMeetingNotification',
      text: 'preferences.show-scheduled-meeting-notification',
    },
  ],
  recording: [
    {
      field: 'remindRecordOnJoin',
      action: 'preferences/setRemindRecordOnJoin',
      text: 'preferences.remind-to-record-on-meeting-join',
    },
  ],
  picture: [
    {
      field: 'mirrorMyVideo',
      action: 'preferences/setMirrorMyVideo',
      text: 'preferences.mirror-my-video-in-meeting',
    },
    {
      field: 'fullscreenOnJoin',
      action: 'preferences/setFullscreenOnJoin',
      text: 'preferences.start-meeting-in-fullscreen',
    },
  ],
} as const

export type MeetingSwitch = (typeof meetingSwitches)[keyof typeof meetingSwitches][number]
