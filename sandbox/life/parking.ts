// Keeps the parking lots filled: a caller who was picked up is parked again some time after that call.
import type { Pbx } from '#sandbox/pbx.ts'
import type { Service } from '#sandbox/services/service.ts'
import { parkCallers } from '#sandbox/telephony/scenery.ts'

const LOOK_EVERY_MS = 20_000

export function parkingLife({ exchange }: Pbx): Service {
  setInterval(() => parkCallers(exchange), LOOK_EVERY_MS).unref()
  return {}
}
