// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick, type EffectScope } from 'vue'
import { startDictation } from '#ui/calls/engine/softphone/soundOwner.ts'
import type { Voicemail } from '#ui/calls/engine/voicemail/voicemail.ts'
import { useVoicemailStore } from '#ui/calls/engine/voicemail/voicemailStore.ts'
import { useVoicemailPlayer, type VoicemailPlayer } from '#ui/calls/voice/voicemail/useVoicemailPlayer.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { pinia } from '#ui/state/pinia.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

const mailbox = useVoicemailStore(pinia)
const dialog = useConfirmDialog()
const sent = vi.fn()
emitter.on('move-voicemail', sent)
emitter.on('delete-voicemail', sent)

function listUrgent(...callers: string[]): Voicemail {
  const urgent = callers.map((callerid, at) => ({
    callerid,
    duration: 5,
    file_name: `msg${at}`,
    timestamp: 1,
  }))
  mailbox.loadVoicemails({ urgent, new: [], old: [] })
  return mailbox.newVoicemails.at(-1) as Voicemail
}

let scope: EffectScope
let player: VoicemailPlayer
beforeEach(() => {
  scope = effectScope()
  scope.run(() => (player = useVoicemailPlayer()))
})
afterEach(async () => {
  scope.stop()
  mailbox.$reset()
  await mailbox.whenListed('', () => undefined)
  dialog.reset()
  sent.mockClear()
})

test.each([
  ['move', ['b'], [['msg0', 'urgent', 'old']]],
  ['remove', ['b'], [['msg0', 'urgent']]],
  ['remove', ['a', 'c'], []],
] as const)(
  '%s means the message that was clicked when the listing becomes %j',
  async (command, later, requests) => {
    const asked = player[command](listUrgent('a', 'b'))
    listUrgent(...later)
    dialog.handleConfirm(false)
    await asked
    expect(sent.mock.calls).toEqual(requests)
  },
)

test('until the listing after a delete, no request goes by a file name that is now another message', async () => {
  const fetched = vi.fn()
  onTestFinished(emitter.on('get-voicemail', fetched))
  listUrgent('a', 'b', 'c', 'd')
  const [a, b, c] = mailbox.newVoicemails as [Voicemail, Voicemail, Voicemail]
  await mailbox.deleteVoicemail(a.id)
  // The row of the first message stays until the next listing, and the user deletes it once more.
  const waiting = [mailbox.deleteVoicemail(a.id), mailbox.deleteVoicemail(b.id)]
  void player.open(c)
  listUrgent('b', 'c', 'd')
  await Promise.all(waiting)
  expect([sent.mock.calls.map(([name]) => name as string), fetched.mock.calls]).toEqual([
    ['msg0', 'msg0'],
    [],
  ])
  listUrgent('c', 'd')
  await vi.waitFor(() => expect(fetched).toHaveBeenCalledWith('msg0', 'urgent', expect.any(String)))
})

test('the player follows its message through new listings, and closes when it is gone', async () => {
  const voicemail = listUrgent('a', 'b')
  void player.open(voicemail)
  listUrgent('b')
  await nextTick()
  expect(player.selectedVoicemail.value?.file_name).toBe('msg0')
  listUrgent('c')
  await nextTick()
  expect(player.isSelected(voicemail)).toBe(false)
})

test('playing marks a message, opening does not, and a move takes the mark away', async () => {
  const voicemail = listUrgent('a')
  void player.open(voicemail)
  expect(player.isOpened(voicemail)).toBe(false)
  player.play(voicemail)
  expect(player.isOpened(voicemail)).toBe(true)
  const asked = player.move(voicemail)
  dialog.handleConfirm(false)
  await asked
  expect([player.isOpened(voicemail), player.isSelected(voicemail)]).toEqual([false, false])
})

test('the late reply for the voicemail that was open before is not played as this one', async () => {
  const asked: string[] = []
  onTestFinished(emitter.on('get-voicemail', (_name, _folder, actionid) => asked.push(actionid)))
  const last = listUrgent('a', 'b')
  const openings = [mailbox.newVoicemails[0] as Voicemail, last].map((voicemail) => player.open(voicemail))
  for (const [at, actionid] of asked.entries())
    emitter.emit('got-voicemail', actionid, { content: '', format: '.wav', file_name: `msg${at}` } as never)
  await Promise.all(openings)
  expect(player.recording.value?.fileName).toBe('msg1.wav')
})

test.each([true, false])(
  'a message that is still on its way begins to play by itself: %s, unless somebody else hears the user by then',
  async (isAlone) => {
    let asked = ''
    onTestFinished(emitter.on('get-voicemail', (_name, _folder, actionid) => (asked = actionid)))
    player.play(listUrgent('a'))
    const giveBack = isAlone ? undefined : startDictation(() => undefined)
    await vi.waitFor(() => expect(asked).not.toBe(''))
    emitter.emit('got-voicemail', asked, { content: '', format: '.wav', file_name: 'msg0' } as never)
    await vi.waitFor(() => expect(player.recording.value).toBeDefined())
    await nextTick()
    expect(player.audio.element.paused).toBe(!isAlone)
    giveBack?.()
  },
)
