// The place of a tenant's style sheet in the page: there is at most one, and it is the one that was asked for last.
import { ref } from 'vue'

const STYLE_ID = 'brandingStyle'

/** Counts installations and removals, for whoever reads the sheet's variables. */
export const tenantStyleChanges = ref(0)

let request = new AbortController()

/** Ends the request before it. The signal tells when this one is no longer wanted. */
export function startTenantStyleRequest(): AbortSignal {
  request.abort()
  request = new AbortController()
  return request.signal
}

export const hasTenantStyle = (): boolean => document.getElementById(STYLE_ID) !== null

export function installTenantStyle(css: string): void {
  document.getElementById(STYLE_ID)?.remove()
  document.head.append(Object.assign(document.createElement('style'), { id: STYLE_ID, textContent: css }))
  tenantStyleChanges.value++
}

/** Also stops the request for a sheet that is still on its way. */
export function removeCustomBrandingStyle(): void {
  request.abort()
  document.getElementById(STYLE_ID)?.remove()
  document.documentElement.style.removeProperty('--logo')
  tenantStyleChanges.value++
}
