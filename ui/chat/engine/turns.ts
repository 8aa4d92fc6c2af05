// Everything that reads and then writes the chat's state takes its turn here, in the order in which it came: a deletion
// must not overtake its message, and two reactions must not both start from the same count.
import { logger } from '#ui/foundation/logger.ts'
import { takingTurns } from '#ui/session/link/takingTurns.ts'

export const inTurn = takingTurns(logger.chat)
