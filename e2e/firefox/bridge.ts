#!/usr/bin/env node
// Starts Firefox for Playwright, and passes on what they say to each other, but for one command. Debian's Firefox doesn't
// know that command, and Playwright, which begins with it, would give up.
import { spawn } from 'node:child_process'
import type { AddressInfo } from 'node:net'
import { createInterface } from 'node:readline'
import { WebSocket, WebSocketServer, type RawData } from 'ws'
import { FIREFOX } from '#scripts/systemPackages.ts'

/**
 * The command that sets a page to dark or light. The program's pages don't need it, since they follow a setting of their
 * own.
 */
const LACKING = 'emulation.setMediaFeaturesOverride'
const LISTENING = 'WebDriver BiDi listening on '

function connect(playwright: WebSocket, address: string): void {
  const browser = new WebSocket(`${address}/session`)
  playwright.pause()
  browser.once('open', () => playwright.resume())
  playwright.on('message', (data: RawData) => {
    const text = (data as Buffer).toString()
    const { id, method } = JSON.parse(text) as { id: number; method: string }
    if (method === LACKING) playwright.send(JSON.stringify({ type: 'success', id, result: {} }))
    else browser.send(text)
  })
  browser.on('message', (data: RawData) => playwright.send((data as Buffer).toString()))
  browser.on('close', () => playwright.close())
}

const firefox = spawn(FIREFOX, process.argv.slice(2), { stdio: ['ignore', 'ignore', 'pipe'] })
firefox.on('exit', (code) => process.exit(code ?? 1))
createInterface(firefox.stderr).on('line', (line) => {
  if (!line.startsWith(LISTENING)) {
    console.error(line)
    return
  }
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  server.on('connection', (playwright) => connect(playwright, line.slice(LISTENING.length)))
  server.on('listening', () =>
    console.error(`${LISTENING}ws://127.0.0.1:${(server.address() as AddressInfo).port}`),
  )
})
