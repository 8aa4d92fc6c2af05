// The buttons that a call may offer, and what the lower part of a call screen may show.
import type { MessageKey } from '#ui/foundation/internationalisation.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'

export const CallCommand = {
  KEYPAD: 1,
  MIC: 2,
  HOLD: 3,
  TRANSFER: 4,
  ADD: 5,
  PARK: 6,
  HANGUP: 7,
  COMPLETE_TRANSFER: 8,
  CANCEL_TRANSFER: 9,
  VOICEMAIL: 10,
  ANSWER: 11,
  REJECT: 12,
  FORWARD: 13,
  CHAT: 14,
} as const
export type CallCommand = (typeof CallCommand)[keyof typeof CallCommand]

export const CallContext = { CHAT: 1, ADD_USER: 2, TRANSFER: 3, PARTICIPANTS: 4 } as const
export type CallContext = (typeof CallContext)[keyof typeof CallContext]

interface Look {
  label: MessageKey
  icon: IconName
  tone?: 'answer' | 'end'
  /** How the button looks while it is pressed, where it then offers the opposite, as "Unmute". */
  pressed?: Look
}

export const commandLooks: Record<CallCommand, Look> = {
  [CallCommand.KEYPAD]: { label: 'call.keypad', icon: 'keypad' },
  [CallCommand.MIC]: { label: 'call.mute', icon: 'mic', pressed: { label: 'call.unmute', icon: 'mic-off' } },
  [CallCommand.HOLD]: { label: 'call.hold', icon: 'pause', pressed: { label: 'call.resume', icon: 'play' } },
  [CallCommand.TRANSFER]: { label: 'call.transfer', icon: 'transfer' },
  [CallCommand.ADD]: { label: 'common.add', icon: 'user-plus' },
  [CallCommand.PARK]: { label: 'call.park', icon: 'circle-letter-p' },
  [CallCommand.HANGUP]: { label: 'call.hangup', icon: 'hang-up', tone: 'end' },
  [CallCommand.COMPLETE_TRANSFER]: { label: 'call.complete-transfer', icon: 'check', tone: 'answer' },
  [CallCommand.CANCEL_TRANSFER]: { label: 'call.cancel-transfer', icon: 'close' },
  [CallCommand.VOICEMAIL]: { label: 'voicemail.mailbox', icon: 'voicemail' },
  [CallCommand.ANSWER]: { label: 'call.answer', icon: 'phone', tone: 'answer' },
  [CallCommand.REJECT]: { label: 'call.reject', icon: 'hang-up', tone: 'end' },
  [CallCommand.FORWARD]: { label: 'call.forward', icon: 'phone-forwarded' },
  [CallCommand.CHAT]: { label: 'navigation.chat', icon: 'messages-square' },
}
