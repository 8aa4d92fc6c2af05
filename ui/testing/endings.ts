// Ends the link or the user for everything that a test has loaded, and shows a step that fails.
import { stepsAtEnd, type End } from '#ui/foundation/endings.ts'

export function reach(end: End): void {
  for (const step of stepsAtEnd(end)) void step()
}
