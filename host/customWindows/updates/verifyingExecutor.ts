// The updater's requests through Node, which checks every certificate. Chromium's own stack can't be told apart from the
// pages': where the user has it ignore certificate errors, anybody on the way could offer an update.
import { ElectronHttpExecutor } from 'electron-updater/out/electronHttpExecutor.js'
import { createHash } from 'node:crypto'
import http, { type ClientRequest, type IncomingMessage, type RequestOptions } from 'node:http'
import https from 'node:https'
import { connect } from 'node:tls'
import { devSettings } from '#host/main/devSettings.ts'

export class VerifyingExecutor extends ElectronHttpExecutor {
  override createRequest(options: RequestOptions, callback: (response: IncomingMessage) => void) {
    const take = (response: IncomingMessage) => {
      try {
        callback(response)
      } catch (error) {
        // The updater throws at a redirect that it can't follow, and would then wait for the download.
        request.destroy(error as Error)
      }
    }
    const request: ClientRequest =
      options.protocol === 'http:'
        ? http.request(options, take)
        : https.request({ ...options, ...throughDevSettings(options) }, take)
    // The updater uses only what both kinds of request have.
    return request as unknown as Electron.ClientRequest
  }
}

/**
 * Applies the settings of a development run: Node knows neither the rules that lead a name to the sandbox nor its
 * certificate.
 */
function throughDevSettings({ hostname, port }: RequestOptions): RequestOptions {
  const { hostRules = '', trustedCertificate } = devSettings
  const wanted = `${hostname ?? ''}:${port || 443}`
  const rule = [...hostRules.matchAll(/MAP (\S+) (\S+):(\d+)/g)].find(([, name = '']) =>
    name.startsWith('*') ? wanted.endsWith(name.slice(1)) : wanted === name,
  )
  if (!rule) return {}
  return {
    defaultPort: 443,
    // The request is sent only once the socket is handed over.
    createConnection(_options, handOver) {
      const socket = connect({ host: rule[2], port: Number(rule[3]), rejectUnauthorized: false }, () => {
        const key = socket.getPeerX509Certificate()?.publicKey.export({ type: 'spki', format: 'der' })
        if (key && createHash('sha256').update(key).digest('base64') === trustedCertificate) {
          socket.off('error', fail)
          handOver(null, socket)
        } else socket.destroy(new Error('The certificate of the update server is not trusted.'))
      })
      const fail = (error: Error) => handOver(error, socket)
      socket.once('error', fail)
      return undefined
    },
  }
}
