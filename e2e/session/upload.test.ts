// The REST client's uploads in a real browser, since only there a request tells how far it has come.
import { join } from 'node:path'
import { build, type Rolldown } from 'vite'
import { expect, onTestFinished, test } from 'vitest'
import { closeSharedBrowser, Stage } from '#e2e/stage.ts'
import type * as Rest from '#ui/session/rest/apiClient.ts'

declare const rest: typeof Rest

test('an upload tells its progress, repeats a key for a list, and can be cancelled', async () => {
  const echo = async (request: Request) =>
    Response.json({ query: new URL(request.url).search, size: (await request.blob()).size })
  const stage = await Stage.open({ services: [() => ({ web: { '/echo': echo } })] })
  onTestFinished(() => stage.close().then(closeSharedBrowser))
  const entry = join(import.meta.dirname, '../../ui/session/rest/apiClient.ts')
  const [{ output }] = (await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, lib: { entry, name: 'rest', formats: ['iife'] } },
  })) as [Rolldown.RolldownOutput]
  const page = await stage.visitor()
  // The code is evaluated, since the page's security policy refuses script elements with code in them.
  await page.evaluate(`${output[0].code}; globalThis.rest = rest`)

  const outcome = await page.evaluate(async () => {
    const client = new rest.ApiClient()
    const upload = {
      url: `${location.origin}/echo`,
      method: 'POST',
      data: new Blob([new Uint8Array(5e6)]),
    } as const
    let last: unknown
    const { data } = await client.request({
      ...upload,
      params: { id: [1, 2], none: undefined, all: false },
      onUploadProgress: (progress) => (last = progress),
    })
    const user = new AbortController()
    const cancelled = await client
      .request({ ...upload, signal: user.signal, onUploadProgress: () => user.abort() })
      .catch((error: unknown) => (error as Error).name)
    return { data, last, cancelled }
  })
  expect(outcome).toEqual({
    data: { query: '?id=1&id=2&all=false', size: 5e6 },
    last: { loaded: 5e6, total: 5e6 },
    cancelled: 'AbortError',
  })
})
