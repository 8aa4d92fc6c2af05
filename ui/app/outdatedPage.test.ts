// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { offerNewVersion } from '#ui/app/outdatedPage.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

offerNewVersion()

const reply = (text: string, status = 200) => Promise.resolve(new Response(text, { status }))

test.each<[string, () => Promise<Response>, boolean]>([
  ['a newer page is offered', () => reply('<script type="module" src="/2.js">'), true],
  ['a file lost on its way is no news', () => reply('<script type="module" src="/1.js">'), false],
  ['nor is a lost network', () => Promise.reject(new TypeError('Failed to fetch')), false],
  ['nor a server in trouble', () => reply('Bad gateway', 502), false],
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
