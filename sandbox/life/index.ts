// What happens in the demo by itself. Tests do without it, or play it themselves.
import type { ServiceMaker } from '#sandbox/pbx.ts'
import { callerLife } from './callers.ts'
import { colleagueLife } from './colleagues.ts'
import { customerLife } from './customers.ts'
import { meetingLife } from './meetings.ts'
import { parkingLife } from './parking.ts'

export const life: ServiceMaker[] = [callerLife, colleagueLife, customerLife, meetingLife, parkingLife]
