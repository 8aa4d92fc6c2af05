// The name, company and links that the update server holds for the operator of a PBX.
import { build } from '#host/brand/build.ts'
import { makerAddress } from '#ui/about/engine/makerAddress.ts'
import { BRANDING_PATH, type SoftBrandRecord } from '#ui/about/maker.wire.ts'
import { parseJson } from '#ui/foundation/checks.ts'
import { hasForm, type Form } from '#ui/foundation/forms.ts'
import { Globals } from '#ui/foundation/globals.ts'
import type { SoftBrand } from '#ui/state/root/rootState.ts'

export interface DownloadOptions {
  /** The update server's address; empty for the usual one. */
  host?: string
  timeoutMs?: number
}

const replyForm: Form = { flags: ['enabled'], records: { softbrand: [] } }

/**
 * Asks for an operator's brand. An empty record is the answer to any failure. The time limit covers the body too: a
 * sign-in waits for this.
 */
export async function download(
  license: string,
  tenantCode = '',
  { host, timeoutMs = 8000 }: DownloadOptions = {},
): Promise<{ enabled?: boolean; softbrand?: Record<string, unknown> }> {
  if (!license) throw new Error('License argument is required')
  const base = (host || makerAddress(build.updateServer)).replace(/\/?$/, '/')
  const path = [BRANDING_PATH, license, tenantCode].filter(Boolean).map(encodeURIComponent).join('/')
  try {
    const answer = await fetch(new URL(path, base), {
      headers: { 'If-None-Match': '10000', 'X-User-Agent': `varnok-next_${Globals.VARNOK_WEB_VERSION}_next` },
      signal: AbortSignal.timeout(timeoutMs),
    })
    const reply: unknown = answer.ok ? parseJson(await answer.text()) : undefined
    return hasForm(reply, replyForm) ? reply : {}
  } catch {
    return {}
  }
}

export function constructFromJSONObject(record: Record<string, unknown> = {}): SoftBrand {
  const text = (key: keyof SoftBrandRecord) => (typeof record[key] === 'string' ? record[key] : undefined)
  return {
    appName: text('app_name'),
    companyName: text('company_name'),
    companyPage: text('company_page'),
    helpPage: text('help_page'),
    changelogLink: text('changelog_link'),
  }
}
