// The maker's download server, which lists the click-to-dial add-ons for web browsers.
import { ADDONS_PATH, type AddonList } from '#ui/preferences/modules/addons.wire.ts'
import type { Service } from '#sandbox/services/service.ts'

const pageOf = (browser: string) => `https://addons.${browser}.example/click-to-dial`

const list: AddonList = {
  varnok: { chrome: pageOf('chrome'), firefox: pageOf('firefox'), safari: '', edge: pageOf('edge') },
}

export const addons = (): Service => ({ web: { [ADDONS_PATH]: () => Response.json(list) } })
