// What a build is made for. A packaging build sets these; the values here are those of the product's own build.

interface BuildSettings {
  /** Asset name of the brand edition. */
  brand: string
  /** Language before the user chose one; empty for English. */
  defaultLocale: string
  /** For installations that a company manages centrally. */
  isMsiBuild: boolean
  /** The maker's web site, which pages may load scripts from. */
  makerSite: string
}

export const build: BuildSettings = {
  brand: 'varnok',
  defaultLocale: '',
  isMsiBuild: false,
  makerSite: 'https://www.pelmosystems.example/',
}
