// @vitest-environment happy-dom
// What becomes of written feedback when its sending succeeds, fails, is cancelled or outlives the session.
import '#ui/testing/store.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  abortSending,
  feedbackform,
  isFullFormEmpty,
  resetFeedback,
  sendFullForm,
  sendSimpleForm,
} from '#ui/about/engine/feedback/feedbackform.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { leaveTexts, takeTexts } from '#ui/session/end/textsOverReload.ts'
import { claimPage } from '#ui/session/end/userEnd.ts'
import { reach } from '#ui/testing/endings.ts'

const author = {
  currentUser: { name: 'Łucja', email: 'łucja@larkfield.test' },
  corvaneInfo: null,
  edition: 1,
}
let requests: (PromiseWithResolvers<Response> & { sent: RequestInit })[]
let failures: string[]

beforeEach(() => {
  requests = []
  failures = []
  vi.stubGlobal('fetch', (_: string, sent: RequestInit) => {
    const request = { ...Promise.withResolvers<Response>(), sent }
    requests.push(request)
    return request.promise
  })
  vi.spyOn(toast, 'error').mockImplementation((text) => String(failures.push(text)))
  feedbackform.feedbackForm.message = feedbackform.trovanicFeedback = 'It rings twice'
})
afterEach(() => {
  resetFeedback()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('feedback names a sender outside Latin-1, and is emptied once it has arrived', async () => {
  const sending = sendFullForm(author)
  requests[0]!.resolve(new Response(null, { status: 201 }))
  expect([await sending, isFullFormEmpty()]).toEqual([true, true])
  const { Authorization = '' } = requests[0]!.sent.headers as Record<string, string>
  expect(Buffer.from(Authorization, 'base64').toString()).toBe(author.currentUser.email)
})

test.each([
  [200, '{}', 'HTTP 200'],
  [400, '{"error":"Too short"}', 'Too short'],
  [502, '<html>', 'HTTP 502'],
  [413, '{"error":"Other"}', 'File exceeds size limit'],
])('the answer %i with %s is a failure that keeps the text', async (status, body, reason) => {
  const sending = sendFullForm(author)
  requests[0]!.resolve(new Response(body, { status }))
  expect([await sending, isFullFormEmpty(), feedbackform.sending]).toEqual([false, false, null])
  expect(failures).toEqual([`Your feedback was not sent: ${reason}`])
})

test('the late end of a cancelled submission leaves the next one sending', async () => {
  const first = sendSimpleForm(author)
  abortSending()
  const second = sendSimpleForm(author)
  expect(requests.map(({ sent }) => sent.signal?.aborted)).toEqual([true, false])
  requests[0]!.reject(new Error('The user aborted a request'))
  await first
  expect(failures).toEqual(['Your feedback was not sent: Aborted'])
  expect(feedbackform.sending).not.toBeNull()
  requests[1]!.resolve(new Response())
  expect(await second).toBe(true)
})

test('an answer after a sign-out neither speaks nor empties what the next user wrote', async () => {
  const sending = sendSimpleForm(author)
  resetFeedback()
  feedbackform.trovanicFeedback = 'Mine'
  requests[0]!.resolve(new Response())
  expect([await sending, feedbackform.trovanicFeedback, failures]).toEqual([false, 'Mine', []])
})

test('what is written waits through a lost link for its author, and for nobody else', () => {
  claimPage('nora')
  feedbackform.trovanicFeedback = 'It rings twice'
  const found = ['nora', 'tomasz'].map((userId) => {
    reach('link')
    claimPage(userId)
    return feedbackform.trovanicFeedback
  })
  expect(found).toEqual(['It rings twice', ''])
})

test('after a reload the text is there again, and its author hears which files are missing', () => {
  const told = vi.spyOn(toast, 'warning').mockReturnValue('')
  feedbackform.feedbackFiles = [new File(['x'], 'a.png')]
  leaveTexts('nora')
  feedbackform.trovanicFeedback = ''
  takeTexts('nora')
  expect(feedbackform.trovanicFeedback).toBe('It rings twice')
  expect(told.mock.calls.map(([text]) => text)).toEqual([expect.stringContaining('a.png')])
})
