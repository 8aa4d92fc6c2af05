// @vitest-environment happy-dom
// Every way out of a rematch, on a channel whose links the CRM keeps.
import { answerOnce, holdRequests, local } from '#ui/crm/engine/testing/localCrms.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { SHARED_NUMBER } from '#sandbox/services/crm/demoCrms.ts'
import { useConversationLink } from '#ui/crm/panel/useConversationLink.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

const grace = { id: '7', type: 'contact', title: 'Grace Okafor' }
const daniel = { id: '7', type: 'lead', title: 'Daniel Okafor' }
const linkedType = () => local.control.get('tidewater').links.get('voice 1')?.type

async function open() {
  const scope = effectScope()
  const place = {
    integrationId: 'tidewater',
    customerId: SHARED_NUMBER,
    conversationId: '1',
    channel: OmniChannel.VOICE,
  }
  const panel = { ...scope.run(() => useConversationLink(place))!, leave: () => scope.stop() }
  onTestFinished(panel.leave)
  await vi.waitUntil(() => !panel.isLoading.value)
  return panel
}

async function openLinked() {
  const panel = await open()
  await panel.link(grace)
  return panel
}

type Panel = Awaited<ReturnType<typeof open>>

const linkAnswered = (status: number) => (panel: Panel) => {
  answerOnce('POST', status)
  return panel.link(daniel)
}

test.each<[string, (panel: Panel) => unknown, string]>([
  ['a new link', (panel) => panel.link(daniel), 'lead'],
  ['Cancel', (panel) => panel.cancel(), 'contact'],
  ['leaving', (panel) => panel.leave(), 'contact'],
  ['closing the window', () => dispatchEvent(new Event('beforeunload')), 'contact'],
  ['a link that fails', linkAnswered(500), 'contact'],
  ["a link that isn't confirmed", linkAnswered(200), 'contact'],
  [
    'a lost connection, and a visit after it',
    async (panel) => {
      local.reconnect()
      panel.leave()
      await open()
    },
    'contact',
  ],
  [
    'leaving while the new link is under way',
    (panel) => {
      void panel.link(daniel)
      panel.leave()
    },
    'lead',
  ],
])('a rematch that ends with %s', async (_, end, type) => {
  const panel = await openLinked()
  await panel.rematch()
  expect([linkedType(), panel.linkableObjects.value.length]).toEqual([undefined, 3])
  await end(panel)
  await vi.waitUntil(linkedType)
  expect((await open()).linkedObject.value?.type).toBe(type)
})

test('who leaves before the unlink is answered, and comes back at once, finds the old link', async () => {
  const panel = await openLinked()
  const release = holdRequests()
  void panel.rematch()
  panel.leave()
  const again = open()
  release()
  expect((await again).linkedObject.value?.title).toBe(grace.title)
  expect(linkedType()).toBe('contact')
})

test('failures are told: of a load, of an unlink, and of putting a link back, which can be tried again', async () => {
  const error = vi.spyOn(toast, 'error').mockClear()
  answerOnce('GET', 500)
  const panel = await open()
  expect(panel.hasFailed.value).toBe(true)
  await panel.link(grace)

  answerOnce('DELETE', 200)
  await panel.rematch()
  expect([panel.isChoosing.value, linkedType()]).toEqual([false, 'contact'])

  await panel.rematch()
  answerOnce('POST', 500)
  await panel.cancel()
  expect([panel.isChoosing.value, error.mock.calls.length]).toEqual([true, 2])
  await panel.cancel()
  expect([panel.isChoosing.value, linkedType()]).toEqual([false, 'contact'])
})
