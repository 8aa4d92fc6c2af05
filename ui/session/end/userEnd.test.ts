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

test('what was being written is there again after a reload, for the same user alone', async () => {
  const written = new MessageDraft('Half a sen', 'asked', [new File(['x'], 'a.txt')])
  const textAfterReload = async (userId: string) => {
    claimPage('nora')
    drafts.chat.set('s', written)
    dispatchEvent(new Event('pagehide'))
    vi.resetModules()
    const page = await import('#ui/session/end/userEnd.ts')
    page.claimPage(userId)
    return (await import('#ui/foundation/drafts.ts')).drafts.chat.get('s')
  }
  expect(await textAfterReload('nora')).toEqual(new MessageDraft('Half a sen', 'asked'))
  expect(await textAfterReload('tomasz')).toBeUndefined()
})
