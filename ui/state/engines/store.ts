// What the root store and its preferences need of the page's engines.
import type { BgJobReport, ConferenceMember, Conference } from '#ui/state/neighbours.ts'

/** The page's audio devices. */
export interface MediaManager {
  /** Probes the microphone permission and lists the devices; resolves in any case. */
  loadMediaDevices(): Promise<void>
  changeAudioInput(deviceId: string): void
  changeAudioOutput(deviceId: string): void
  changeAudioRinging(deviceId: string): void
  /** From 0 to 1. */
  changeRingVolume(volume: number): void
}

export interface FileSharing {
  cancelAllPendingTransfers(): void
}

/** Makes the records that the conferences consist of. */
export interface ConferenceRecords {
  createBgJob(report: BgJobReport): ConferenceMember
  createConference(record: { name: string; number: string; participants: ConferenceMember[] }): Conference
}

/** Numbers and commands that other programs and other tabs hand in. */
export interface ClickToDial {
  /** True for a recording command, whether or not there is a call to record. */
  handleRecordingCommand(payload: string): boolean
  /** Closes this tab, or says where the number went. */
  handleNewTabAfterForward(): void
}

export interface SingleSignOn {
  /** Takes up what the identity provider sent back in the page's address. */
  processSsoLoginParams(parameters: URLSearchParams): Promise<void>
}
