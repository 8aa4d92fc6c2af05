// @vitest-environment happy-dom
// @vitest-environment-options {"settings": {"handleDisabledFileLoadingAsSuccess": true}}
// Mails show even where the frame that cleans them can't be had.
import { expect, test, vi } from 'vitest'
import { cleanParts } from '#ui/contactCentre/email/mailCleaner.ts'

test('a mail is cleaned in the page while the script of the cleaning frame hangs', async () => {
  vi.useFakeTimers()
  // A frame loads only once its scripts have come.
  vi.spyOn(HTMLIFrameElement.prototype, 'addEventListener').mockReturnValue()
  const parts = cleanParts('<p>Hello</p>')
  await vi.advanceTimersByTimeAsync(30_000)
  expect((await parts).html).toContain('<p>Hello</p>')
})
