// @vitest-environment happy-dom
// How many files, and how large, a picture message takes, and what goes out while they are being made smaller.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { toast } from '#ui/kit/feedback/toast.ts'
import { attachChosen, draftOf } from '#ui/sms/composer/attachments.ts'
import { sendDraft } from '#ui/sms/composer/sendDraft.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'

const compressed = vi.hoisted(() => new Map<string, PromiseWithResolvers<File>>())
vi.mock('#ui/files/compression.ts', () => ({
  getCompressedImage: ({ name }: File) => compressed.get(name)?.promise,
}))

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

test('a text that is sent before its photo is ready takes it along, or waits in the composer without room for it', async () => {
  const sent = vi.spyOn(SmsAPI, 'sendMessage').mockResolvedValue()
  const photo = (name: string, size: number) => new File([new Uint8Array(size)], name, { type: 'image/jpeg' })
  const send = (text: string, name: string) => {
    compressed.set(name, Promise.withResolvers())
    void attachChosen('s', [photo(name, 10)])
    Object.assign(draftOf('s'), { content: text })
    return sendDraft('s', text)
  }
  const [first, second] = [send('The mast', 'mast.jpg'), send('The roof', 'roof.jpg')]
  draftOf('s').content = 'And'
  compressed.get('roof.jpg')?.resolve(photo('roof.jpg', 600_000))
  await second
  expect([sent.mock.calls, draftOf('s')]).toEqual([[], { content: 'The roof\nAnd', files: [] }])
  compressed.get('mast.jpg')?.resolve(photo('mast.jpg', 10))
  await first
  expect(sent.mock.calls).toMatchObject([[{ message: 'The mast', files: [{ name: 'mast.jpg' }] }]])
})
