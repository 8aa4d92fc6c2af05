// @vitest-environment happy-dom
// How many files, and how large, a picture message takes.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { toast } from '#ui/kit/feedback/toast.ts'
import { attachChosen, draftOf } from '#ui/sms/composer/attachments.ts'

test.each<[string, number[], number]>([
  ['a file that fills the room exactly', [500_000, 12_000], 1],
  ['a file too large, and the small ones after it', [10, 600_000, 10, 10], 1],
  ['the eleventh file', Array<number>(11).fill(10), 10],
])('what is left out is told: %s', async (conversation, sizes, taken) => {
  const error = vi.spyOn(toast, 'error').mockClear()
  const files = sizes.map((size) => new File([new Uint8Array(size)], 'notes.txt', { type: 'text/plain' }))
  await attachChosen(conversation, files)
  expect([draftOf(conversation).files.length, error.mock.calls.length]).toEqual([taken, 1])
})
