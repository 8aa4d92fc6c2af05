// The edition table: every brand that the program is built for.

export const BrandEdition = {
  VARNOK: 0,
  TROVANIC: 1,
  KVEL: 2,
  STAFF: 5,
  MOXWELL: 6,
  QUORBIT: 7,
  HARKLEY: 8,
  VORN: 9,
  PLEXOX: 10,
  SALTOR: 11,
  KRANDEL: 12,
  NERROWDESK: 13,
  VARNOK_MEETING: 14,
} as const

/** The identity of a brand's package for Windows' store. */
export interface MsixConfig {
  identityName: string
  /** The distinguished name in the certificate that signs it. */
  publisher: string
  applicationId: string
}

export interface BrandData {
  appName: string
  /** Names the brand's folder of icons and pictures, and the brand in a build's settings. */
  assetName: string
  companyName: string
  copyright: string
  edition: number
  homePage: string
  supportPage: string
  /** Identity of the program for the operating system. */
  appId: string
  /** The colour from which the themes derive their accents; without one the product's own. */
  accent?: string
  msix?: MsixConfig
  supportMail?: string
  saleMail?: string
  privacyPolicy?: string
  /** What Help opens; only brands with a documentation of their own have one. */
  documentationPage?: string
  /** Whose signature the Windows build carries; without one it is unsigned. */
  windowsSignBrand?: string
}

export const maker = {
  companyName: 'PelmoSystems',
  copyright: '© PelmoSystems',
  homePage: 'https://www.pelmosystems.example',
  supportPage: 'https://support.pelmosystems.example',
  documentationPage: 'https://docs.pelmosystems.example/varnok',
}
const signedByMaker = { windowsSignBrand: 'PelmoSystems' }

const partner = (companyName: string, domain: string, accent: string) => ({
  companyName,
  accent,
  copyright: `© ${companyName}`,
  homePage: `https://www.${domain}.example`,
  supportPage: `https://support.${domain}.example`,
  appId: `example.${domain}.desktop`,
})

const brands: BrandData[] = [
  {
    edition: BrandEdition.VARNOK,
    assetName: 'varnok',
    appName: 'Varnok Zave',
    appId: 'example.pelmosystems.varnok',
    ...maker,
    ...signedByMaker,
  },
  {
    // This brand's name, company and links come from the operator of the PBX at sign-in.
    edition: BrandEdition.TROVANIC,
    assetName: 'trovanic',
    appName: 'Trovanic Zave',
    appId: 'example.trovanic.desktop',
    companyName: '',
    copyright: '',
    homePage: '',
    supportPage: '',
  },
  {
    edition: BrandEdition.KVEL,
    assetName: 'kvel',
    appName: 'KVEL Ambriq',
    ...partner('Kvel', 'kvel', '#7a3eb1'),
    supportMail: 'support@kvel.example',
    windowsSignBrand: 'Kvel',
  },
  {
    edition: BrandEdition.MOXWELL,
    assetName: 'moxwell',
    appName: 'Moxwell Trovanic',
    ...partner('Moxwell', 'moxwell', '#b4532a'),
    windowsSignBrand: 'Moxwell',
  },
  {
    edition: BrandEdition.QUORBIT,
    assetName: 'quorbit',
    appName: 'Quorbit',
    ...partner('Quorbit', 'quorbit', '#4b4fc4'),
  },
  {
    edition: BrandEdition.HARKLEY,
    assetName: 'harkley',
    appName: 'Harkley',
    ...partner('Harkley', 'harkley', '#2f7d32'),
    windowsSignBrand: 'Harkley',
  },
  {
    edition: BrandEdition.VORN,
    assetName: 'vorn',
    appName: 'Vorn Desktop',
    ...partner('Vorn', 'vorn', '#0b7285'),
    ...signedByMaker,
  },
  {
    edition: BrandEdition.PLEXOX,
    assetName: 'plexox',
    appName: 'Plexo X',
    ...partner('Plexo X', 'plexox', '#b02a72'),
    ...signedByMaker,
  },
  {
    edition: BrandEdition.SALTOR,
    assetName: 'saltor',
    appName: 'Saltor Pro',
    ...partner('Saltor', 'saltor', '#96650a'),
    windowsSignBrand: 'Saltor',
  },
  {
    edition: BrandEdition.KRANDEL,
    assetName: 'krandel',
    appName: 'Krandel',
    ...partner('Krandel', 'krandel', '#3d5a80'),
    ...signedByMaker,
  },
  {
    edition: BrandEdition.NERROWDESK,
    assetName: 'nerrowdesk',
    appName: 'Nerrowdesk',
    ...partner('Nerrowdesk', 'nerrowdesk', '#0a6fa8'),
    windowsSignBrand: 'NerrowDesk',
  },
  {
    edition: BrandEdition.STAFF,
    assetName: 'staff',
    appName: 'Varnok Zave',
    appId: 'example.pelmosystems.varnok.staff',
    ...maker,
    ...signedByMaker,
  },
  {
    edition: BrandEdition.VARNOK,
    assetName: 'development',
    appName: 'Varnok Zave',
    appId: 'example.pelmosystems.varnok.development',
    ...maker,
    ...signedByMaker,
  },
]

/** Every brand with its identity for Windows' store, which only those have whose packages are signed. */
export const oemList: BrandData[] = brands.map((brand) => {
  const { appId: identityName, windowsSignBrand: signer } = brand
  return signer
    ? { ...brand, msix: { identityName, publisher: `CN=${signer}`, applicationId: 'App' } }
    : brand
})
