// The list of click-to-dial add-ons on the maker's download server.

export const ADDONS_PATH = '/desktop/varnok/browser_addons.json'

/** In the order in which they are offered. */
export const BROWSER_KEYS = ['chrome', 'firefox', 'safari', 'edge'] as const
export type BrowserKey = (typeof BROWSER_KEYS)[number]

/** By a brand's asset name and a browser: the address of the add-on's page. */
export type AddonList = Record<string, Partial<Record<BrowserKey, string>>>
