// Who shares a screen in the meeting, the own share, and whose screen the user controls.
import { defineStore } from 'pinia'
import type { ScreenSource } from '#host/types/app.ts'
import type { DevicePermission } from '#ui/meetings/engine/session/ownSideStore.ts'

export const useScreensStore = defineStore('screensharing', {
  ends: 'user',
  state: () => ({
    /** The other participant whose screen the user sees; empty for nobody. */
    presenterUuid: '',
    /**
     * The presenter's screen. The user's own share is kept apart from it: two may have begun in the same moment, and each
     * ends by itself.
     */
    received: null as MediaStream | null,
    isReceivedPaused: false,

    ownShare: null as MediaStream | null,
    isOwnSharePaused: false,
    showScreenSharingPreview: true,

    /** Both permissions come only from the presenter whom the user has asked, and end with that share. */
    hasRemoteControl: false,
    shareClipboardGranted: false,

    /** The screens and windows of this computer that can be shared. */
    sources: [] as ScreenSource[],
    selectedSource: null as ScreenSource | null,
    showOnlyScreens: false,
    screenSharingPermission: 'unknown' as DevicePermission,
  }),
  getters: {
    isCurrentUserScreensharing: ({ ownShare }): boolean => ownShare !== null,
    isScreenShared: ({ ownShare, received }): boolean => (ownShare ?? received) !== null,
  },
})
