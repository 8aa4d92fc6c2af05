// What travels with feedback beside the user's words: who writes, with which program, on which PBX.
import type { FeedbackMetadataItem } from '#ui/about/maker.wire.ts'
import { Branding } from '#ui/foundation/look/branding.ts'
import { Globals } from '#ui/foundation/globals.ts'
import type { CorvaneInfo } from '#ui/state/root/corvaneInfo.ts'

/** Who writes, and on which PBX: from the store in the main window, from the host in the feedback window. */
export interface FeedbackAuthor {
  currentUser: { name?: string; email?: string; extension?: string }
  corvaneInfo: Partial<Pick<CorvaneInfo, 'license' | 'version' | 'api_version' | 'tenant_code'>> | null
  edition: number | null
}

export type FeedbackMetadata = Record<string, string | number | undefined>

/** Every value as text; what has none is left out. */
export const listMetadata = (metadata: FeedbackMetadata): FeedbackMetadataItem[] =>
  Object.entries(metadata).flatMap(([name, value]) =>
    value === undefined ? [] : { name, value: String(value) },
  )

export const staffMetadata = ({ corvaneInfo, edition }: FeedbackAuthor): FeedbackMetadata => ({
  license: corvaneInfo?.license,
  host: location.hostname,
  edition: edition ?? undefined,
  brand_edition: Branding.APP_EDITION ?? undefined,
  version: Globals.VARNOK_WEB_VERSION,
  corvane_version: corvaneInfo?.version,
  cvproxy_api_version: corvaneInfo?.api_version,
  tenant_code: corvaneInfo?.tenant_code,
  user_agent: navigator.userAgent,
})

export const trovanicMetadata = ({
  currentUser,
  corvaneInfo,
  edition,
}: FeedbackAuthor): FeedbackMetadata => ({
  hash: corvaneInfo?.license,
  host: location.hostname,
  edition: edition ?? undefined,
  brand_edition: Branding.APP_EDITION ?? undefined,
  version: Globals.VARNOK_WEB_VERSION,
  cvproxy_api_version: corvaneInfo?.api_version,
  tenant_code: corvaneInfo?.tenant_code,
  phone_model: '',
  os_version: navigator.userAgent.slice(0, 100),
  ext: currentUser.extension,
  email: currentUser.email,
})
