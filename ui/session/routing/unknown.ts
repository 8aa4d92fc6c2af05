// Frames of the PBX that nobody here knows. The first of each name leaves a line in the log: the next may come every second.
import { logger } from '#ui/foundation/logger.ts'
import { perLink } from '#ui/session/link/perLink.ts'

const noted = perLink(() => new Set<string>())

export function noteUnknown(kind: 'event' | 'action', name: string): void {
  if (noted().has(name)) return
  noted().add(name)
  logger.cvproxy.warn('The PBX said something unknown', { [kind]: name })
}
