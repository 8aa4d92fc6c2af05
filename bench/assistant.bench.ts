// What the assistants' server costs: its longest hold on the host's thread, and a tool call beside a bare request.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { median, ratio, type Figure } from '#bench/figure.ts'
import { makeStore } from '#e2e/storage/madeStore.ts'
import { ChatHistory } from '#host/services/assistant/history.ts'
import { Protocol } from '#host/services/assistant/protocol.ts'
import { AssistantServer } from '#host/services/assistant/server.ts'

const FRAME_MS = 1000 / 60
const CALLS = 50
/**
 * An MCP client over HTTP has to accept both plain JSON and an event stream.
 */
const headers = { 'Content-Type': 'application/json', Accept: 'application/json, text/event-stream' }

/** Milliseconds of so many requests, one after the other. */
async function timeOf(url: string, body: string, check: (answer: string) => void): Promise<number> {
  // The clock also covers reading each body and checking it, for the tool and the bare server
  // alike, so their ratio stays fair.
  const started = performance.now()
  for (let call = 0; call < CALLS; call++) {
    const answer = await fetch(url, { method: 'POST', headers, body })
    check(await answer.text())
  }
  return performance.now() - started
}

export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'assistant-'))
  const path = join(folder, 'user.db')
  const { conversation } = makeStore(path, { messages: 500_000 })
  const openHistory = () => new ChatHistory(path)
  const history = openHistory()
  // Nine separate timings, so that their median isn't decided by a single slow run, such as the
  // first one with cold caches.
  const lists = Array.from({ length: 9 }, () => {
    const started = performance.now()
    assert.equal(history.listSessions('all').length, 200)
    return performance.now() - started
  })

  history.close()

  const sources = { openHistory, chats: { contacts: {}, userId: '' }, askPage: () => Promise.resolve('') }
  const server = new AssistantServer(new Protocol('bench', sources), () => undefined)
  await server.start([])
  const params = {
    name: 'get_conversation_messages',
    arguments: { conversation_id: conversation(0), limit: 20 },
  }
  const body = JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/call', params })
  // Holds the text of the latest tool answer. The bare server reads it at the moment it replies,
  // so both sides send bodies of equal size.
  let answer = ''
  const callTool = () =>
    timeOf(`http://127.0.0.1:${server.port}/mcp`, body, (text) => assert.match((answer = text), /## /))
  // This run isn't measured. It has to come before the first post, because it fills the answer
  // that the bare server returns.
  await callTool()
  // The body has to be drained by resume(), or 'end' would not fire and the request would hang.
  const bare = createServer((request, response) => request.resume().on('end', () => response.end(answer)))
  // Port 0 lets the system choose a free one, which address() can tell only once the server is
  // listening.
  await once(bare.listen(0, '127.0.0.1'), 'listening')
  const post = () =>
    timeOf(`http://127.0.0.1:${(bare.address() as AddressInfo).port}`, body, (text) =>
      assert.equal(text, answer),
    )
  const calls = await ratio(5, callTool, post)
  await server.stop()
  bare.close()
  // The folder goes last, after the server that was given its database has stopped.
  rmSync(folder, { recursive: true })
  return [
    {
      name: 'the list of conversations from 500,000 messages',
      value: median(lists) / FRAME_MS,
      unit: 'frames',
      atMost: 2,
    },
    { name: 'a tool call / a bare request of its size', value: calls, atMost: 4 },
  ]
}
