// Asks our update server for the newest version, on behalf of the updater.
import { Provider, type AppUpdater, type ResolvedUpdateFileInfo, type UpdateInfo } from 'electron-updater'
import type { ProviderRuntimeOptions } from 'electron-updater/out/providers/Provider.js'
import type { IncomingMessage } from 'node:http'
import { release } from 'node:os'
import { json } from 'node:stream/consumers'
import { urlToHttpOptions } from 'node:url'
import * as z from 'zod'
import { QelmApiErrorCode, type QelmApiRequest } from '#host/customWindows/updates/qelm.wire.ts'
import { isStorePackage } from '#host/customWindows/updates/storePackage.ts'
import { scopedLog } from '#host/customWindows/updates/updateLog.ts'
import type { QelmCustomRequestOptions } from '#host/types/updates.ts'

const USER_AGENT = 'Varnok-desktop'
/** The updater runs one check at a time, so one that never ended would be the last. */
const TIME_LIMIT_MS = 60_000

const log = scopedLog('update:qelm')

/**
 * Both optional fields are needed for a check: getLatestVersion throws when either is missing.
 */
export interface QelmProviderConfiguration {
  provider: 'custom'
  /** The whole address of the endpoint. */
  url?: string
  customRequestOptions?: QelmCustomRequestOptions
}

export interface QelmUpdateInfo extends Omit<UpdateInfo, 'path' | 'sha512'> {
  /** The file, as in `files`; the page keeps it. */
  path: string
  /**
   * Empty, like the path, when there is no update.
   */
  sha512: string
  /**
   * Seconds since the epoch, as the server sent them; undefined when it gave none that can be read
   * as a number.
   */
  deadline?: number
}

/**
 * Missing and mistyped fields both become an empty string, so one test for emptiness later covers
 * the two cases.
 */
const text = z.string().catch('')

/** A field of another form counts as absent; `code` is compared as it came. */
const replyForm = z.object({
  code: z.unknown().optional(),
  version: text,
  deadline: z.coerce.number().optional().catch(undefined),
  link: text,
  fileName: text,
  sha512: text,
  checksum: text,
  release_date: text,
  change_log: text,
})

function maskRequestLog(request: QelmApiRequest): QelmApiRequest {
  const { license, email } = request
  return {
    ...request,
    license: license && `${license.slice(0, 3)}***`,
    email: email.replace(/^(.{2}).+(@.+)$/, '$1***$2'),
  }
}

export class QelmProvider extends Provider<QelmUpdateInfo> {
  readonly #configuration: QelmProviderConfiguration
  readonly #updater: AppUpdater
  /** The address of a store package, which the updater knows only by its bare file name. */
  #downloadUrl: string | null = null

  constructor(
    configuration: QelmProviderConfiguration,
    updater: AppUpdater,
    runtime: ProviderRuntimeOptions,
  ) {
    // Keeps the updater from asking for several byte ranges in one request when it downloads only
    // the changed parts of a file.
    super({ ...runtime, isUseMultipleRangeRequest: false })
    this.#configuration = configuration
    this.#updater = updater
  }

  async getLatestVersion(): Promise<QelmUpdateInfo> {
    log.info('check start')
    // Cleared before anything can fail, so that resolveFiles never pairs the link of an earlier
    // check with a new result.
    this.#downloadUrl = null
    const { url, customRequestOptions: options } = this.#configuration
    if (!options) throw new Error('customRequestOptions are missing in the provider configuration.')
    if (!url) throw new Error('Update server URL is missing in the provider configuration.')

    const request: QelmApiRequest = {
      license: options.license,
      tenant: options.tenant,
      pbx_version: options.pbx_version,
      installed: String(this.#updater.currentVersion),
      brand: String(options.brand),
      email: options.email,
      platform: this.getPlatform(),
      os_version: release(),
      lang: options.lang,
      arch: this.getArchitecture(),
    }
    log.info(`request url=POST ${url}`)
    log.info(`request body=${JSON.stringify(maskRequestLog(request))}`)
    // A reply that is no JSON object throws here. An object without a code gets through and is
    // turned down in #toUpdateInfo.
    const reply = replyForm.parse(await this.#post(url, request))
    // The list names the only fields that are logged, which keeps the long change log out.
    log.info(
      `response parsed=${JSON.stringify(reply, ['code', 'version', 'deadline', 'link', 'fileName', 'checksum'])}`,
    )
    return this.#toUpdateInfo(reply, request)
  }

  /**
   * Relies on getLatestVersion having run on this same provider. For a store package the file's
   * url is a bare name, which new URL would refuse, so the remembered link takes its place.
   * Otherwise the url is already the whole address.
   */
  resolveFiles({ files }: QelmUpdateInfo): ResolvedUpdateFileInfo[] {
    return files.map((info) => ({ url: new URL(this.#downloadUrl ?? info.url), info }))
  }

  getPlatform(): QelmApiRequest['platform'] {
    if (process.platform === 'win32') return isStorePackage() ? 'msix' : 'win'
    return process.platform === 'darwin' ? 'osx_zip' : 'lin'
  }

  getArchitecture(): string {
    return '64'
  }

  /**
   * Sends the request and races the reply against the time limit. A failed connection, a status
   * other than 200 and an expired limit all reject, so the caller has a single way to fail.
   */
  #post(url: string, body: QelmApiRequest): Promise<unknown> {
    const headers = { 'Content-Type': 'application/json', 'User-Agent': USER_AGENT }
    const { promise, resolve, reject } = Promise.withResolvers<unknown>()
    const options = { ...urlToHttpOptions(new URL(url)), method: 'POST', headers }
    const request = this.executor.createRequest(options, (response: IncomingMessage) => {
      const { statusCode = 0 } = response
      log.info(`response status=${statusCode}`)
      // Resolving with the promise of json() makes the race wait for the whole body. A body that
      // stalls thus still runs into the limit, and malformed JSON rejects.
      if (statusCode === 200) resolve(json(response))
      else reject(new Error(`Update check failed with status: ${statusCode}`))
    })
    request.on('error', reject)
    request.end(JSON.stringify(body))
    const expired = Promise.withResolvers<never>()
    const limit = setTimeout(
      () => expired.reject(new Error('The update server does not answer.')),
      TIME_LIMIT_MS,
    )
    // However the race ends, the timer must not stay behind, and after an expired limit the open
    // request has to be dropped.
    return Promise.race([promise, expired.promise]).finally(() => {
      clearTimeout(limit)
      request.abort()
    })
  }

  #toUpdateInfo(reply: z.infer<typeof replyForm>, { installed, platform }: QelmApiRequest): QelmUpdateInfo {
    const { code, version, link, deadline } = reply
    const now = new Date().toISOString()
    // The comparison is strict: the number 0 is a known code, the string "0" is not.
    if (!Object.values<unknown>(QelmApiErrorCode).includes(code))
      throw new Error(`Server responded with unhandled code: ${String(code)}`)
    // The other known codes, such as the one for an unsupported system, also end as "nothing new":
    // the installed version is offered back, so the updater sees nothing newer, and there are no
    // files.
    if (code !== QelmApiErrorCode.HAS_UPDATE)
      return { version: installed, path: '', sha512: '', releaseDate: now, files: [] }
    if (!version || !link) throw new Error('QELM response is missing required update metadata.')
    // Without a checksum the updater would install whatever arrives.
    const sha512 = reply.sha512 || reply.checksum
    if (!sha512) throw new Error('QELM response is missing the checksum of the update.')

    // A link whose path is "/files/app-2.exe" gives "app-2.exe"; one that ends in a slash gives an
    // empty part, and the version serves as the name. A link that is no whole address throws here.
    const fileName = new URL(link).pathname.split('/').at(-1) || `update-${version}`
    // The updater names a package's download after this, and Windows refuses a whole address as a name.
    if (platform === 'msix') this.#downloadUrl = link
    // The same value goes into path and into files, so the page and the updater speak of one file.
    const path = platform === 'msix' ? fileName : link
    log.info(`update info=${JSON.stringify({ version, url: path, deadline })}`)
    return {
      version,
      path,
      sha512,
      releaseDate: reply.release_date || now,
      files: [{ url: path, sha512 }],
      releaseNotes: reply.change_log || null,
      deadline,
    }
  }
}
