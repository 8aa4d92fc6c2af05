// What the phone of a ring group's member does, in a word and with its mark.
import { MemberEndpointStatus } from '#ui/dashboards/metrics.wire.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import type { StateMarkName } from '#ui/widgets/avatar/stateMarks.ts'

interface PhoneState {
  mark: StateMarkName
  label: string
}

export const phoneStates = (): Record<string, PhoneState> => ({
  [MemberEndpointStatus.OFFLINE]: { mark: 'offline', label: t('common.offline') },
  [MemberEndpointStatus.IDLE]: { mark: 'available', label: t('common.online') },
  [MemberEndpointStatus.ON_CALL]: { mark: 'on-call', label: t('presence.oncall') },
  [MemberEndpointStatus.RINGING]: { mark: 'offline', label: t('presence.ringing') },
})

/** A PBX may know states that we don't. */
export const unknownPhone = (): PhoneState => ({ mark: 'offline', label: t('presence.unknown') })
