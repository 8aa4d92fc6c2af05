// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { offerNewVersion } from '#ui/app/outdatedPage.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

offerNewVersion()

test.each<[string, () => Promise<Response>, boolean]>([
  ['a newer page is offered', async () => new Response('<script type="module" src="/2.js">'), true],
  [
    'a file lost on its way is no news',
    async () => new Response('<script type="module" src="/1.js">'),
    false,
  ],
  ['nor is a lost network', () => Promise.reject(new TypeError('Failed to fetch')), false],
  ['nor a server in trouble', async () => new Response('Bad gateway', { status: 502 }), false],
])('%s', async (_, answer, isOffered) => {
  const script = Object.assign(document.createElement('div'), { getAttribute: () => '/1.js' })
  vi.spyOn(document, 'querySelector').mockReturnValue(script)
  const fetched = vi.fn(answer)
  vi.stubGlobal('fetch', fetched)
  dispatchEvent(new Event('vite:preloadError'))
  await vi.waitFor(() => expect(fetched).toHaveBeenCalled())
  await new Promise((resolve) => setTimeout(resolve))
  const { isOpen, reset } = useConfirmDialog()
  expect(isOpen.value).toBe(isOffered)
  reset()
})
