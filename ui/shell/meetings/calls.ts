// Calls the user to their meetings, wherever they are in the program. A lost link takes the toasts along, and the next
// `Home` shows again what nobody has answered.
import { onScopeDispose, watch } from 'vue'
import { toast } from '#ui/kit/feedback/toast.ts'
import type { Meeting } from '#ui/meetings/records/meeting.ts'
import { invitations, listenForInvitations } from '#ui/shell/meetings/invitations.ts'
import { reminders } from '#ui/shell/meetings/reminders.ts'
import { store } from '#ui/state/store.ts'

export interface MeetingCalls {
  /** The meetings to which it calls the user just now. */
  current(): Meeting[]
  /** A toast of it has the meeting's number as its id. */
  announce(meeting: Meeting): void
  /** Takes back what else it has shown. */
  withdraw(number: string): void
}

/** By the meeting's number. Who waits in a meeting matters more than that it is due. */
const currentCalls = () =>
  new Map(
    [reminders, invitations].flatMap((kind) =>
      kind.current().map((meeting) => [meeting.number, { kind, meeting }] as const),
    ),
  )

export function useMeetingCalls(): void {
  listenForInvitations()
  let shown: ReturnType<typeof currentCalls> = new Map()
  watch(
    // The directory, which names who invites, goes with the link and comes a moment after the next.
    () => store.state.contacts && currentCalls(),
    (calls) => {
      if (!calls) return
      for (const [number, { kind }] of shown) {
        if (calls.get(number)?.kind !== kind) kind.withdraw(number)
        if (!calls.has(number)) toast.dismiss(number)
      }
      for (const [number, { kind, meeting }] of calls)
        if (shown.get(number)?.kind !== kind) kind.announce(meeting)
      shown = calls
    },
    { immediate: true },
  )
  onScopeDispose(() => {
    for (const number of shown.keys()) toast.dismiss(number)
  })
}
