// The call pop-up's triggers: which address opens when a call starts, is answered or ends.
import { textOrEmpty } from '#ui/foundation/checks.ts'
import { readBoolean, readRecord, writeRecord } from '#ui/state/preferences/storedRecord.ts'

export const CallPopupTrigger = { CALL_STARTED: 0, CALL_ANSWERED: 1, CALL_FINISHED: 2 } as const
export type CallPopupTrigger = (typeof CallPopupTrigger)[keyof typeof CallPopupTrigger]

export const CallPopupType = {
  NEW_TAB: 0,
  NEW_WINDOW: 1,
  /** Asks for the address and shows nothing. */
  SILENT_MODE: 2,
} as const
export type CallPopupType = (typeof CallPopupType)[keyof typeof CallPopupType]

export interface CallPopupRecord {
  /** May hold macros such as %callerid%; empty opens nothing. */
  url: string
  popupType: CallPopupType
  enabledForInbound: boolean
  enabledForOutbound: boolean
  /** For calls through a queue or ring group: opens its own address, whatever the two switches say. */
  ergEnabled?: boolean
}

export interface CallPopupState {
  callStarted: CallPopupRecord
  callAnswered: CallPopupRecord
  callFinished: CallPopupRecord
}

/** Which record an event of a call reads. */
export const EventNameToSettingName = {
  event_call_started: 'callStarted',
  event_call_connected: 'callAnswered',
  event_call_finished: 'callFinished',
} as const satisfies Record<string, keyof CallPopupState>

const storageKeys = {
  callStarted: 'preferences-call-popup-call-started-',
  callAnswered: 'preferences-call-popup-call-answered-',
  callFinished: 'preferences-call-popup-call-finished-',
} as const

const callPopupTriggerDefaultState = (): CallPopupRecord => ({
  url: '',
  popupType: CallPopupType.NEW_TAB,
  enabledForInbound: false,
  enabledForOutbound: false,
})

export const callPopupDefaults = (): CallPopupState => ({
  callStarted: { ...callPopupTriggerDefaultState(), ergEnabled: false },
  callAnswered: callPopupTriggerDefaultState(),
  callFinished: callPopupTriggerDefaultState(),
})

export function loadCallPopup(): CallPopupState {
  const defaults = callPopupDefaults()
  const load = (trigger: keyof CallPopupState) => {
    const saved = readRecord(storageKeys[trigger])
    return saved ? readTrigger(saved) : defaults[trigger]
  }
  return {
    callStarted: load('callStarted'),
    callAnswered: load('callAnswered'),
    callFinished: load('callFinished'),
  }
}

export function saveCallPopup(trigger: keyof CallPopupState, record: CallPopupRecord): void {
  writeRecord(storageKeys[trigger], record)
}

function readTrigger(saved: Record<string, unknown>): CallPopupRecord {
  const { url, popupType, enabledForInbound, enabledForOutbound, ergEnabled } = saved
  return {
    url: textOrEmpty(url),
    popupType: Object.values(CallPopupType).find((known) => known === popupType) ?? CallPopupType.NEW_TAB,
    enabledForInbound: readBoolean(enabledForInbound, false),
    enabledForOutbound: readBoolean(enabledForOutbound, false),
    ...(typeof ergEnabled === 'boolean' && { ergEnabled }),
  }
}
