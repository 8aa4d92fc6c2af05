// Who shares a screen in the meeting, the own share, and whose screen the user controls.
import { defineStore } from 'pinia'
import type { DevicePermission } from '#ui/meetings/engine/session/ownSideStore.ts'

/** A screen or a window of this computer. */
export interface ScreenSource {
  /** Begins with "screen" or "window". */
  readonly id: string
  readonly name: string
  /** A data address. */
  readonly thumbnail: string
}

export const useScreensStore = defineStore('screensharing', {
  ends: 'user',
  state: () => ({
    /** The participant whose screen everybody sees; empty for nobody. */
    presenterUuid: '',
    /** That screen as it comes. It is not the own share, which can end by itself. */
    received: null as MediaStream | null,
    isReceivedPaused: false,

    ownShare: null as MediaStream | null,
    isOwnSharePaused: false,
    showScreenSharingPreview: true,

    /** Both count only from the presenter whom the user has asked, until that share ends. */
    hasRemoteControl: false,
    shareClipboardGranted: false,

    sources: [] as ScreenSource[],
    selectedSource: null as ScreenSource | null,
    showOnlyScreens: false,
    screenSharingPermission: 'unknown' as DevicePermission,
    /** The choice replaces what is shared, in place of a new share. */
    screenShareSwitchMode: false,
  }),
  getters: {
    isCurrentUserScreensharing: ({ ownShare }): boolean => ownShare !== null,
    isScreenShared: ({ ownShare, received }): boolean => (ownShare ?? received) !== null,
  },
})
