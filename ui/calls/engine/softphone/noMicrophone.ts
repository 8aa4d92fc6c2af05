// Tells the user that there is no microphone to speak into, until there is one.
import { describeFailure } from '#ui/calls/engine/softphone/callFailures.ts'
import { toError } from '#ui/foundation/checks.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

const ID = 'no-microphone'
/** The last failure, until a microphone opens. */
let last: unknown

export async function tellNoMicrophone(error: unknown): Promise<void> {
  last = error
  const text = await describeFailure(toError(error))
  if (last === error) toast.error(text, { id: ID, timeout: Infinity })
}

export function forgetNoMicrophone(): void {
  if (last === undefined) return
  last = undefined
  toast.dismiss(ID)
}
