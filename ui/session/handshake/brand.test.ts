// @vitest-environment happy-dom
// What the page is called and which icon it has after a sign-in.
import '#ui/testing/desktopPage.ts'
import { expect, test } from 'vitest'
import { BrandEdition, Branding } from '#ui/foundation/look/branding.ts'
import { fakeEngine } from '#ui/session/testing/fakeProxy.ts'
import { applyBrand } from '#ui/session/handshake/brand.ts'

test('the page wears the brand of whoever signed in last', async () => {
  document.head.innerHTML = '<link rel="icon" href="/logo.svg" />'
  Object.assign(Branding, { APP_EDITION: BrandEdition.TROVANIC, APP_NAME: 'Trovanic' })
  let softbrand: Record<string, unknown> | undefined
  fakeEngine('branding', {
    download: () => Promise.resolve(softbrand ? { enabled: true, softbrand } : {}),
    constructFromJSONObject: (record = {}) => record,
  })
  const signIn = async (license: string, brand?: Record<string, unknown>) => {
    softbrand = brand
    await applyBrand({ license })
    return document.title
  }
  expect(await signIn('larkfield', { appName: 'Larkfield Talk' })).toBe('Larkfield Talk')
  expect(document.querySelector('link')?.getAttribute('href')).toBe('/trovanic.ico')
  // The update server does not answer.
  expect(await signIn('larkfield')).toBe('Larkfield Talk')
  expect(await signIn('elsewhere')).toBe('Trovanic')
  expect(await signIn('elsewhere', { companyName: 'Elsewhere' })).toBe('Elsewhere')
})
