// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { saveCallNotes, saveUnfinishedNotes } from '#ui/contactCentre/engine/customers/callNotes.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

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

  drafts.notes.set('c', 'Half a')
  link.current = null
  await saveUnfinishedNotes('c')
  expect(drafts.notes.has('c')).toBe(true)
  link.current = {}
  const saving = saveUnfinishedNotes('c')
  emitter.emit('got-call-notes-update-response', 1)
  await saving
  expect([drafts.notes.has('c'), link.sent.at(-1)]).toEqual([
    false,
    expect.objectContaining({ notes: 'Half a' }),
  ])
})
