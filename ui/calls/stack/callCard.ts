// What the card of a call shows and offers. It is made of plain values, since the floating window has no store.
import type { DetachedToastAction, SerializedCallSession } from '#host/types/callStack.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'
import { CallState } from '#ui/session/calls.wire.ts'

export interface CallCard extends SerializedCallSession {
  /** Stays while the call lasts; a call that is just being placed has no uid yet. */
  key: string
  name: string
  /** The number of whoever is named. */
  extension: string
  /** The address of their photo. */
  avatar?: string
  isConnecting?: boolean
}

/** During an attended transfer the card names whom the user consults. */
export function toCard(session: SerializedCallSession): CallCard {
  const { call, supervisedTransfer, supervisedTransferName } = session
  const target = supervisedTransfer && session.supervisedTransferTarget
  return {
    ...session,
    key: call.uid,
    name: target ? supervisedTransferName || target : call.connectedName || t('call.unknown-caller'),
    extension: target || call.connectedNum,
  }
}

export interface CardButton {
  action: DetachedToastAction
  icon: IconName
  label: string
  /** In place of the label. */
  tooltip?: string
  tone?: 'answer' | 'end' | 'pressed'
  disabled?: boolean
}

/** From left to right. Only the softphone can hold and mute. */
export function buttonsOf(card: CallCard): CardButton[] {
  const { state } = card.call
  const isConnected = state === CallState.CONNECTED
  const { softphone, onHold, micMuted } = card.softphone_options
  const disabled = !isConnected || !softphone
  const waiting = card.whyToWait ? { disabled: true, tooltip: card.whyToWait } : {}
  const hold: CardButton =
    onHold && !disabled
      ? { action: 'resume', icon: 'play', label: t('call.resume'), tone: 'pressed', ...waiting }
      : { action: 'hold', icon: 'pause', label: t('call.hold'), disabled }
  const mute: CardButton =
    micMuted && !disabled
      ? { action: 'unmute', icon: 'mic-off', label: t('call.unmute-microphone'), tone: 'pressed' }
      : { action: 'mute', icon: 'mic', label: t('call.mute-microphone'), disabled }
  const hangup: CardButton = { action: 'hangup', icon: 'hang-up', label: t('call.hangup'), tone: 'end' }

  if (isConnected && card.supervisedTransfer) {
    const isWaiting = card.transferButtonsDisabled
    return [
      { action: 'cancel-transfer', icon: 'x', label: t('call.cancel-transfer'), tone: 'end' },
      {
        action: 'complete-transfer',
        icon: 'check',
        label: t('call.complete-transfer'),
        tone: 'answer',
        disabled: isWaiting,
      },
      { ...hold, disabled: disabled || isWaiting },
    ]
  }
  if (isConnected) return [hold, mute, hangup]
  if (card.isConnecting) return [hangup]
  if (state === CallState.RINGING)
    return [
      { action: 'answer', icon: 'phone', label: t('call.answer'), tone: 'answer', ...waiting },
      { ...hangup, label: t('call.reject') },
    ]
  return state === CallState.DIALING ? [hold, mute, hangup] : []
}

export interface CardState {
  kind: 'held' | 'muted' | 'connecting' | 'oncall' | 'ringing'
  icon: IconName
  label: string
}

/** Nothing for a call in wrap-up. */
export function stateOf({
  call: { state },
  softphone_options,
  isUnheard,
  isConnecting,
}: CallCard): CardState | undefined {
  const isConnected = state === CallState.CONNECTED
  if (isConnected && softphone_options.onHold) return { kind: 'held', icon: 'pause', label: t('call.onhold') }
  if (isConnected && softphone_options.micMuted)
    return { kind: 'muted', icon: 'mic-off', label: t('call.muted') }
  if (isConnected && isUnheard)
    return { kind: 'muted', icon: 'mic-off', label: t('audio.no-input-devices-detected') }
  if (isConnecting) return { kind: 'connecting', icon: 'phone-call', label: t('call.connecting') }
  if (isConnected || state === CallState.DIALING)
    return { kind: 'oncall', icon: 'phone-call', label: t('call.oncall') }
  if (state === CallState.RINGING)
    return { kind: 'ringing', icon: 'phone-incoming', label: t('call.incoming') }
  return undefined
}
