// When what a user has made ends.
import '#ui/testing/page.ts'
import { expect, test, vi } from 'vitest'
import { MessageDraft } from '#ui/chat/records/messageDraft.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { claimPage, endUser } from '#ui/session/end/userEnd.ts'

test('the page’s first user keeps what came before, a returning one all, and the next one finds nothing', () => {
  let ends = 0
  onEnd('user', () => ends++)
  const steps = [
    () => claimPage('nora'),
    () => claimPage('nora'),
    () => claimPage('tomasz'),
    endUser,
    () => claimPage('tomasz'),
  ]
  const after = steps.map((step) => {
    step()
    return ends
  })
  expect(after).toEqual([0, 0, 1, 2, 3])
})

/** Of the tab's storage, in characters. */
const ROOM = 1000

test('what was being written is there again after a reload but for its files, for the same user alone, as far as it has room', async () => {
  const large = new MessageDraft('x'.repeat(ROOM / 2))
  vi.spyOn(Object.getPrototypeOf(sessionStorage) as Storage, 'setItem').mockImplementation(function (
    this: Storage,
    key,
    value,
  ) {
    if (Object.values(this).join('').length + value.length > ROOM) throw new Error('QuotaExceededError')
    Object.assign(this, { [key]: value })
  })
  const written = new MessageDraft('Half a sen', 'asked', [new File(['x'], 'a.txt')])
  const textsAfterReload = async (userId: string) => {
    claimPage('nora')
    drafts.chat.set('larger', new MessageDraft('x'.repeat(ROOM * 0.7)))
    drafts.chat.set('large', large)
    drafts.chat.set('s', written)
    drafts.notes.set('t', 'Wants a')
    dispatchEvent(new Event('pagehide'))
    vi.resetModules()
    const page = await import('#ui/session/end/userEnd.ts')
    const { toast } = await import('#ui/kit/feedback/toast.ts')
    const told = vi.spyOn(toast, 'warning').mockReturnValue('')
    page.claimPage(userId)
    const { drafts: found } = await import('#ui/foundation/drafts.ts')
    return [
      Object.fromEntries<unknown>([...found.chat, ...found.notes]),
      told.mock.calls.map(([text]) => text),
    ]
  }
  expect(await textsAfterReload('nora')).toEqual([
    { s: new MessageDraft('Half a sen', 'asked'), large, t: 'Wants a' },
    [expect.stringContaining('a.txt')],
  ])
  expect(await textsAfterReload('tomasz')).toEqual([{}, []])
})
