// The call pop-up's triggers: which address opens when a call starts, is answered or ends.
import { isRecord, parseRecord, textOrEmpty } from '#ui/foundation/checks.ts'
import type { Kind } from '#ui/state/preferences/kinds.ts'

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
  /** For calls through a queue or ring group: opens its own address, whatever the two switches say. */
  ergEnabled: boolean
  enabledForInbound: boolean
  enabledForOutbound: boolean
}

/** Which preference an event of a call reads. */
export const EventNameToSettingName = {
  event_call_started: 'callStarted',
  event_call_connected: 'callAnswered',
  event_call_finished: 'callFinished',
} as const

export const callPopupTrigger: Kind<Readonly<CallPopupRecord>> = {
  read(saved) {
    const record = (isRecord(saved) ? saved : parseRecord(textOrEmpty(saved))) ?? {}
    const { url, popupType, ergEnabled, enabledForInbound, enabledForOutbound } = record
    return {
      url: textOrEmpty(url),
      popupType: Object.values(CallPopupType).find((known) => known === popupType) ?? CallPopupType.NEW_TAB,
      ergEnabled: ergEnabled === true,
      enabledForInbound: enabledForInbound === true,
      enabledForOutbound: enabledForOutbound === true,
    }
  },
}
