// @vitest-environment happy-dom
// Four devices of three people do random things while links are cut, slowed and made anew. At each halt, all agree with
// the server. With every second seed the server takes the time of a synchronisation's file only after it was written.
// A long run by hand: CHAT_SEEDS=200 CHAT_STEPS=600 npx vitest run --project=unit randomRun
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { userIdOf } from '#sandbox/company/company.ts'
import { expectAgreement } from '#ui/chat/engine/testing/agreement.ts'
import { openOffice, type Device } from '#ui/chat/engine/testing/devices.ts'

const FIRST_SEED = Number(process.env.CHAT_FIRST_SEED ?? 1)
const SEEDS = Number(process.env.CHAT_SEEDS ?? 2)
const STEPS = Number(process.env.CHAT_STEPS ?? 300)
const STEPS_BETWEEN_HALTS = 100

const PEOPLE = ['101', '102', '103'].map(userIdOf)

/** The seed decides what is done; the machine still decides what overtakes what. */
function dice(seed: number) {
  let state = seed * 2_654_435_761
  const next = () => (state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0) / 2 ** 32
  return {
    chance: (share: number) => next() < share,
    pick: <Item>(items: readonly Item[]) => items[Math.floor(next() * items.length)],
  }
}

async function act(device: Device, { pick, chance }: ReturnType<typeof dice>, step: number): Promise<void> {
  const { api, userId } = device
  const other = pick(PEOPLE.filter((id) => id !== userId)) ?? ''
  const session = pick(device.sessions.toSorted((a, b) => (a.name ?? a.id).localeCompare(b.name ?? b.id)))
  if (!session || chance(0.02)) {
    if (chance(0.5)) api.sessionCreate(other)
    else api.sessionGroupCreate(`Group ${step}`, [other])
    return
  }
  const { id } = session
  const db = device.page.database()
  const thread = pick(await db.getMultipleBySessionId(id))
  const inThread = thread && chance(0.4) ? thread.id : ''
  const recent = inThread ? await db.getFromThread(inThread, 5) : await db.get(id, 5)
  const message = pick(recent.filter(({ isEventType, deleted }) => !isEventType && !deleted))
  const newest = inThread ? recent[0] : session.message

  const often = [
    () => device.write(id, `Message ${step}`, { thread_id: inThread }),
    () => device.write(id, `Message ${step}`, { thread_id: inThread }),
    () => api.messageSendSeen(newest, false, inThread),
    () => (inThread ? api.threadMessagesFetch(inThread, id) : api.messagesFetch(session)),
    () => message && api.reactToMessage(message, pick([1, 2]) ?? 1),
    () => message?.from === userId && api.messageEdit(Object.assign(message, { content: `Edit ${step}` })),
    () => message && api.messageDelete(id, message.id, message.from === userId, inThread),
  ]
  const seldom = [
    () => message && !inThread && api.sessionThreadCreate(id, message.id, `Thread ${step}`),
    () => message && !inThread && api.sessionThreadCreate(id, message.id, `Thread ${step}`),
    () => thread && api.sessionThreadRename(id, thread.id, `Thread ${step}`),
    () =>
      thread &&
      (thread.muted ? api.sessionThreadUnmute(id, thread.id) : api.sessionThreadMute(id, thread.id)),
    () => thread && api.sessionThreadDelete(id, thread.id),
    () => (message ? api.messagePin(id, message.id) : api.messageUnpin(id)),
    () => (session.pinned_timestamp ? api.sessionUnpin(id) : api.sessionPin(id)),
    () => api.sessionMarkUnread(id),
    () => session.group && api.sessionGroupMute(id, !session.group.muted),
    () => api.groupNameChange(id, `Group ${step}`),
    () => api.sessionGroupAddParticipants(id, [other]),
    () => api.sessionGroupAddParticipants(id, [other]),
    () => api.sessionGroupKickParticipant(id, other),
    () => api.sessionGroupTransformIntoShared(id),
    () => api.transferAdmin(id, other),
    () => chance(0.5) && (session.group?.active ? api.sessionGroupLeave(id) : api.sessionDelete(id)),
    () => chance(0.3) && api.triggerFullSync(),
  ]
  void pick<() => unknown>(chance(0.75) ? often : seldom)?.()
}

test.for(Array.from({ length: SEEDS }, (_, at) => FIRST_SEED + at))(
  'seed %i',
  { timeout: 60_000 + STEPS * 100 },
  async (seed) => {
    const { sandbox, server, device, quiet } = await openOffice()
    if (seed % 2 === 0) server.whileFiling(() => wait(20))
    const random = dice(seed)
    const devices: Device[] = []
    for (const mailbox of ['nora', 'nora', 'tomasz', 'amara'])
      devices.push(await (await device(mailbox)).signIn())
    const away = new Set<Device>()
    const leave = (leaving: Device) => {
      leaving.page.endSession()
      away.add(leaving)
    }

    let compared = 0
    for (let step = 1; step <= STEPS; step++) {
      const acting = random.pick(devices) as Device
      if (away.has(acting)) {
        // Nobody waits for the device's synchronisation: the others go on, and it may be cut again half way.
        if (random.chance(0.3) && away.delete(acting)) await acting.connect()
      } else if (random.chance(0.04)) leave(acting)
      else if (random.chance(0.03)) sandbox.control.addFault({ kind: 'delay', ms: 15, times: 3 })
      else if (acting.isSynced) await act(acting, random, step)
      if (random.chance(0.005)) {
        server.setConnected(false)
        await wait(5)
        server.setConnected(true)
      }
      if (random.chance(0.6)) await wait(2)

      if (step % STEPS_BETWEEN_HALTS > 0) continue
      for (const returning of away) await returning.connect()
      away.clear()
      await Promise.all(devices.map((each) => each.settled()))
      await quiet()
      for (const each of devices) await expectAgreement(each, server)
      for (const mailbox of ['nora', 'tomasz', 'amara'])
        compared += server.sessionsOf(mailbox).flatMap(({ messages }) => messages).length
    }
    // At a halt, all chats may just have been deleted.
    expect(compared).toBeGreaterThan(5)
    // A pass that meets the chat server's absence says so; nothing else may have gone wrong.
    expect(
      devices.flatMap(({ errors }) => errors.mock.calls).filter(([text]) => text !== 'Chat file sync failed'),
    ).toEqual([])
  },
)
