// Who calls the queues and ring groups while an agent is signed in. The user or a simulated member answers; one caller in
// five hangs up at once, and all others after a while, whether somebody has answered or not.
import { callAt, groups } from '#sandbox/centre/demo/morning.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Service } from '#sandbox/services/service.ts'
import { dial } from '#sandbox/telephony/dialPlan.ts'
import { SimulatedPhone } from '#sandbox/telephony/legs/simulatedPhone.ts'
import { findGroup } from '#sandbox/telephony/groups.ts'
import { offHook } from '#sandbox/telephony/offHook.ts'
import type { WaitingCaller } from '#sandbox/telephony/waitingCaller.ts'

const BEAT_MS = 1000
/** After how many beats somebody calls. */
const NEXT_CALLER = 20
/**
 * Every so many callers one calls a group in which a user answers: nobody who tries the program waits long for a call.
 */
const NEXT_FOR_USERS = 3
/** For so long a call is left to the users; then a simulated member takes it. */
const USERS_TURN_MS = 12_000

export function callerLife(pbx: Pbx): Service {
  const { centre, exchange } = pbx
  let beats = 0

  const hasUser = (number: string) =>
    findGroup(exchange, number)
      ?.takers()
      .some(({ person }) => exchange.isPresent(person))

  const welcome = (turn: number) => {
    const { group: usual, caller } = callAt(turn)
    const group = (turn % NEXT_FOR_USERS === 2 && groups.find(hasUser)) || usual
    const leg = offHook(exchange, caller, { number: group, name: '' })
    dial(exchange, leg, group)
    const seconds = turn % 5 === 4 ? 1 : 40 + ((turn * 23) % 60)
    setTimeout(() => leg.end(), seconds * 1000).unref()
  }

  /** Lets a simulated member answer each call that its users have left waiting. */
  const takeWhatWaits = () => {
    for (const { leg: caller, since } of exchange.waiting) {
      if (Date.now() - since < USERS_TURN_MS) continue
      const rings = [...exchange.legs.values()].filter(
        ({ opposite, person }) => opposite === caller && !exchange.isPresent(person),
      )
      const phone = rings.flatMap(({ ringing }) => ringing).find((one) => one instanceof SimulatedPhone)
      phone?.emit('answered')
    }
  }

  // Users who call a queue find somebody there, also while no agent is signed in.
  const helpOut = ({ leg, group }: WaitingCaller) => {
    if (!leg.isAttended || group.takers().length > 0) return
    const agent = centre.agents.all.find(
      ({ id, person }) => centre.isMember(id, group.number) && !exchange.isPresent(person),
    )
    if (!agent) return
    centre.agents.login(agent)
    leg.once('ended', () => {
      if (exchange.isPresent(agent.person)) return
      centre.agents.logoff(agent)
      // Another user may have called meanwhile.
      for (const caller of exchange.waiting) helpOut(caller)
    })
  }
  exchange.on('joinedLine', helpOut)

  setInterval(() => {
    if (centre.links.size === 0) return
    if (beats % NEXT_CALLER === 0) welcome(beats / NEXT_CALLER)
    beats++
    takeWhatWaits()
  }, BEAT_MS).unref()
  return {}
}
