// The end of what a user has made in this page. It outlasts a lost link, for the same user alone.
import { stepsAtEnd } from '#ui/foundation/endings.ts'
import { runAll } from '#ui/foundation/steps.ts'

let owner: string | undefined

/** At each sign-in. Drafts and choices have the same keys for everybody, so only the same user may find them again. */
export function claimPage(userId: string): void {
  if (userId !== owner) endUser()
  owner = userId
}

/** At a sign-out. What a form saves after this, while it goes, has no owner and goes at the next sign-in. */
export function endUser(): void {
  owner = undefined
  runAll(stepsAtEnd('user'))
}
