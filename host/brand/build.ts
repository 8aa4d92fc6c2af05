// What a build is made for. The values here are those of the product's own build; `scripts/buildSettings.ts` sets others.

interface BuildSettings {
  /** Asset name of the brand edition. */
  brand: string
  /** Language before the user chose one; empty for English. */
  defaultLocale: string
  /** The end-user agreement as plain text; empty where the brand has none. */
  eula: string
  /** Whether this is an MSI package, for installations that a company manages centrally. */
  isMsiBuild: boolean
  /** Knows of new versions and of soft brands, and takes the simple feedback. */
  updateServer: string
  /** Counts the clients in use. */
  counterServer: string
  feedbackServer: string
  /** Has the add-ons for web browsers. */
  downloadServer: string
  /** Where the software is to be had that some vendors' headsets need. */
  plantronicsHubPage: string
  eposConnectPage: string
  /** The name of the page by which guests come to meetings. */
  meetingProduct: string
  /**
   * The address where guests ask to be let into a meeting: scheme, host and port. Empty for the one that their page
   * comes from.
   */
  externalJoinBaseUrl: string
  /** Host name of the PBX that the maker's own staff uses. */
  makerPbx: string
  supportEmail: string
}

declare const __BUILD_SETTINGS__: Partial<BuildSettings> | undefined

/** The domain of all the maker's servers. */
export const MAKER_DOMAIN = 'pelmosystems.example'

export const build: BuildSettings = {
  brand: 'varnok',
  defaultLocale: '',
  eula: '',
  isMsiBuild: false,
  updateServer: `https://updates.${MAKER_DOMAIN}/qelm`,
  counterServer: `https://counter.${MAKER_DOMAIN}`,
  feedbackServer: `https://feedback.${MAKER_DOMAIN}`,
  downloadServer: `https://downloads.${MAKER_DOMAIN}`,
  plantronicsHubPage: `https://www.${MAKER_DOMAIN}/headsets/plantronics-hub`,
  eposConnectPage: `https://www.${MAKER_DOMAIN}/headsets/epos-connect`,
  meetingProduct: 'Varnok Meeting',
  externalJoinBaseUrl: '',
  makerPbx: `pbx.${MAKER_DOMAIN}`,
  supportEmail: `support@${MAKER_DOMAIN}`,
  ...(typeof __BUILD_SETTINGS__ === 'object' && __BUILD_SETTINGS__),
}
