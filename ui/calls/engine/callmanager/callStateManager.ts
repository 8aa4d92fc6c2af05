// What a screen with call buttons can ask about its call, and do to it. There may be no call.
import type { DetachedToastAction } from '#host/types/callStack.ts'
import { callActions } from '#ui/calls/engine/callmanager/callActions.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { whyToWait } from '#ui/calls/engine/softphone/settingUp.ts'

export class CallStateManager {
  readonly session: CallSession | null

  constructor(session: CallSession | null) {
    this.session = session
  }

  readonly answer = (): void => this.perform('answer')
  readonly hangup = (): void => this.perform('hangup')
  readonly hold = (): void => this.perform('hold')
  readonly resume = (): void => this.perform('resume')
  readonly mute = (): void => this.perform('mute')
  readonly unmute = (): void => this.perform('unmute')

  get idle(): boolean {
    return !this.session
  }

  get ringing(): boolean {
    return !!this.session?.ringing
  }

  get ringout(): boolean {
    return !!this.session?.ringout
  }

  get inCall(): boolean {
    return !!this.session?.incall
  }

  get wrapup(): boolean {
    return !!this.session?.wrapup
  }

  get connecting(): boolean {
    return !!this.session?.connectingState
  }

  /** Why the call can be neither answered nor resumed at the moment; empty when it can. */
  get whyToWait(): string {
    return this.connecting ? '' : whyToWait()
  }

  get onHold(): boolean {
    return this.inCall && !!this.session?.softphone_options.onHold
  }

  get muted(): boolean {
    return this.inCall && !!this.session?.softphone_options.micMuted
  }

  get softphoneOn(): boolean {
    return !!this.session?.softphone_options.softphone
  }

  private perform(action: DetachedToastAction): void {
    if (this.session) callActions[action](this.session)
  }
}
