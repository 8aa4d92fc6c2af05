// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { saveCallNotes, saveUnfinishedNotes } from '#ui/contactCentre/engine/customers/callNotes.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import type { CallRecord } from '#ui/session/calls.wire.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { dispatch } from '#ui/state/store.ts'

const link = vi.hoisted(() => ({ current: {} as object | null, sent: [] as object[] }))
vi.mock('#ui/session/link/link.ts', async (load) => ({
  ...(await load<object>()),
  currentLink: () => link.current,
  send: (frame: object) => void link.sent.push(frame),
}))

test('answers go to the notes in their order, and what is typed when a call ends is saved', async () => {
  const first = saveCallNotes('a', 'One')
  const second = saveCallNotes('b', 'Two')
  emitter.emit('got-call-notes-update-response', 0)
  emitter.emit('got-call-notes-update-response', 1)
  expect([await first, await second]).toEqual([false, true])

  drafts.callNotes.set('c', 'Half a')
  link.current = null
  await saveUnfinishedNotes('c')
  expect(drafts.callNotes.has('c')).toBe(true)
  link.current = {}
  const saving = saveUnfinishedNotes('c')
  emitter.emit('got-call-notes-update-response', 1)
  await saving
  expect([drafts.callNotes.has('c'), link.sent.at(-1)]).toEqual([
    false,
    expect.objectContaining({ notes: 'Half a' }),
  ])
})

test('what was typed about a call that ended before the program was started anew is saved beside what others wrote', async () => {
  drafts.callNotes.set('cdr-over', 'Wants a mast').set('cdr-on', 'Half a').set('cdr-arrived', 'Done')
  drafts.notesBefore.set('cdr-over', 'Wants')
  await dispatch('callmanager/loadCalls', [{ uid: 'on', cdr_uid: 'cdr-on' } as CallRecord])
  link.sent.length = 0
  const answers = { 'cdr-over': 'Wants, says Ida', 'cdr-on': '', 'cdr-arrived': 'Done' }
  for (const [actionid, notes] of Object.entries(answers))
    emitter.emit('got-call-metadata', { actionid, metadata: { notes } })
  expect(link.sent).toMatchObject([{ cdr_uid: 'cdr-over', notes: 'Wants a mast, says Ida' }])
  expect([...drafts.callNotes.keys()]).toEqual(['cdr-over', 'cdr-on'])
})
