// Tells the maker's counter that this client is in use: once in 24 hours for each user, in the two forms that it takes.
import { build } from '#host/brand/build.ts'
import { makerAddress } from '#ui/about/engine/makerAddress.ts'
import {
  ContentType,
  COUNTER_V2_PATH,
  COUNTER_V3_PATH,
  type ReportV2,
  type ReportV3,
} from '#ui/about/maker.wire.ts'
import { sha256Hex } from '#ui/foundation/signIn/authCrypto.ts'
import { BrandEdition, Branding } from '#ui/foundation/look/branding.ts'
import { isDesktop } from '#ui/foundation/desktop.ts'
import { Globals } from '#ui/foundation/globals.ts'
import { logger } from '#ui/foundation/logger.ts'
import { EditionName, isEdition } from '#ui/session/records/edition.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'

const REPORT_INTERVAL_MS = 24 * 60 * 60 * 1000

const timestampKey = (userId: string) => `counter-report-timestamp-${userId}`

function isReportTimeExpired(userId: string): boolean {
  const accepted = Number(localStorage.getItem(timestampKey(userId))) || 0
  return Date.now() - accepted > REPORT_INTERVAL_MS
}

/** A report that nobody accepts is tried again at the next sign-in. */
export async function sendReport(userId: string): Promise<void> {
  if (!isReportTimeExpired(userId)) return
  const [v2, v3] = await buildReports(userId)
  await Promise.all([
    sendRequest(v2, COUNTER_V2_PATH, ContentType.FORM, userId),
    sendRequest(v3, COUNTER_V3_PATH, ContentType.JSON, userId),
  ])
}

async function buildReports(userId: string): Promise<[ReportV2, ReportV3]> {
  // Read before anything is awaited: by then somebody else may have signed in.
  const { corvaneInfo, edition } = store.state
  const extension = session.currentUserExt
  const {
    license = '',
    tenant_code = '',
    version: corvane_version = '',
    api_version = '',
  } = corvaneInfo ?? {}
  const brand = Branding.APP_EDITION ?? BrandEdition.VARNOK
  const version = Globals.VARNOK_WEB_VERSION

  const { AppInfo } = await import('#ui/about/engine/appInfo.ts')
  const appInfo = new AppInfo()
  const os = await appInfo.getDetailedOsInfo()
  return [
    {
      brand,
      build: version,
      version,
      commit: '',
      edition: 10,
      hash: await sha256Hex(`${license}-${tenant_code}${extension}`),
      license,
      os: appInfo.os,
      device: appInfo.userAgent,
      corvane_version,
      platform: 5,
      cvproxy_api: api_version,
      valid: 1,
    },
    {
      user_id: userId,
      client_type: isDesktop ? 'varnok_electron' : 'varnok_web',
      edition: isEdition(edition) ? EditionName[edition].toLowerCase() : '',
      os: os.name.toLowerCase(),
      os_friendly: `${os.name} ${os.version}`,
      version,
      corvane_version,
      cvproxy_api_version: api_version,
      brand,
      license,
      tenant: tenant_code,
      commit: Globals.GIT_REVISION,
    },
  ]
}

/** Sends a report without the REST client, which would hand the PBX's token to the maker. */
async function sendRequest(report: object, path: string, type: ContentType, userId: string): Promise<void> {
  try {
    const request = { method: 'POST', headers: { 'Content-Type': type }, body: JSON.stringify(report) }
    const { status } = await fetch(makerAddress(build.counterServer + path), request)
    if (status === 200) localStorage.setItem(timestampKey(userId), String(Date.now()))
  } catch (error) {
    logger.app.error('Report service request failed', { error: String(error) })
  }
}
