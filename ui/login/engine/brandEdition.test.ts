// How the browser edition learns whose brand it wears, and what a user reads when it can't.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { Branding } from '#ui/foundation/look/branding.ts'
import { commit, store } from '#ui/state/store.ts'
import { setAppEdition } from './brandEdition.ts'
import { loginActor } from './loginActor.ts'

const ask = vi.fn<typeof fetch>()
vi.stubGlobal('fetch', ask)
const answer = (body: string, status = 200) => ask.mockResolvedValueOnce(new Response(body, { status }))
const error = () => loginActor.getSnapshot().context.errorMessage

beforeEach(() => {
  localStorage.clear()
  ask.mockReset()
  loginActor.send({ type: 'ERROR.CLEAR' })
  commit('socket/SET_SERVER_IP', 'pbx.larkfield.test')
})

test('callers at once share one question, and its answer names the product', async () => {
  answer('{"brand_id":1}')
  expect(await Promise.all([setAppEdition(), setAppEdition()])).toEqual([true, true])
  expect(ask).toHaveBeenCalledOnce()
  expect([Branding.APP_EDITION, store.state.socket.appName]).toEqual([1, 'Trovanic Web'])

  answer('{"brand_id":7}')
  await setAppEdition()
  expect(store.state.socket.appName).toBe('Quorbit')
})

test.each([
  ['no brand', '{"brand_id":null}', 200, /does not specify a brand/],
  ['something else', '"hello"', 200, /sent an invalid answer/],
  ['an error', 'down', 503, /has a problem/],
])(
  'a server that answers with %s stops the sign-in, unless its brand was seen before',
  async (_, body, status, text) => {
    answer(body, status)
    expect(await setAppEdition()).toBe(false)
    expect(error()).toMatch(text)

    answer('{"brand_id":0}')
    expect(await setAppEdition()).toBe(true)
    expect(error()).toBe('')
    answer(body, status)
    expect(await setAppEdition()).toBe(true)
  },
)

test('a server that is away is told from one that refused, and a refusal stays to be read', async () => {
  ask.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  expect(await setAppEdition()).toBe(false)
  expect(error()).toMatch(/is not responding/)

  loginActor.send({ type: 'ERROR', message: 'Wrong password.' })
  answer('{"brand_id":0}')
  await setAppEdition()
  expect(error()).toBe('Wrong password.')

  commit('socket/SET_SERVER_IP', '')
  expect(await setAppEdition()).toBe(false)
  expect(ask).toHaveBeenCalledTimes(2)
})
