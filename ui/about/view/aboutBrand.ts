// Whose program About says this is, and where its links lead: a partner's, an operator's or the maker's.
import { build } from '#host/brand/build.ts'
import { BrandEdition, findPartner, maker } from '#ui/foundation/look/branding.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { mailtoLink } from '#ui/foundation/system/openEmailClient.ts'
import { validateEmail, validateURL } from '#ui/foundation/texts/validation.ts'
import type { SoftBrand } from '#ui/state/root/rootState.ts'

export interface AboutBrand {
  /** Null where the brand has no row of links; an empty address is no link. */
  links: { home: string; support: string } | null
  /** The lines of the footer. */
  copyright: string[]
}

/** Whether an operator's brand has nothing that About could show. A name alone doesn't count. */
const isSoftbrandEmpty = (brand: SoftBrand | null) =>
  !(brand?.changelogLink || brand?.companyName || brand?.companyPage || brand?.helpPage || brand?.logo)

export function aboutBrand(edition: number, softbrand: SoftBrand | null): AboutBrand {
  if (edition > BrandEdition.TROVANIC) {
    const { homePage = '', supportMail, supportPage = '', copyright } = findPartner(edition) ?? {}
    const support = supportMail ? mailtoLink(supportMail) : supportPage
    return { links: { home: homePage, support }, copyright: copyright ? [copyright] : [] }
  }
  if (edition !== BrandEdition.VARNOK && isSoftbrandEmpty(softbrand)) return { links: null, copyright: [] }
  const home = softbrand?.companyPage || maker.homePage
  return {
    links: {
      home: validateURL(home) ? home : '',
      support: supportLink(softbrand?.helpPage || build.supportEmail),
    },
    copyright: [
      `${t('about.copyright')} © ${new Date().getFullYear()} ${softbrand?.companyName || maker.companyName}`,
      `${t('about.all-rights-reserved')}.`,
    ],
  }
}

function supportLink(address: string): string {
  if (validateURL(address)) return address
  return validateEmail(address) ? mailtoLink(address) : ''
}
