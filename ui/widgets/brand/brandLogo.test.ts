// What a tenant's style sheet and a soft brand may make of the logo.
import { expect, test } from 'vitest'
import { BrandEdition } from '#ui/foundation/look/branding.ts'
import { brandLogo, tenantLogo } from '#ui/widgets/brand/brandLogo.ts'

test.each([
  [' url("/a/logo.png")', 'https://pbx.test/a/logo.png'],
  [String.raw`url(\/a\/logo\.png)`, 'https://pbx.test/a/logo.png'],
  ['url(@other.test/logo.png)', 'https://pbx.test/@other.test/logo.png'],
  ['url(//other.test/logo.png)', null],
  ['url', null],
  ['""', null],
])('the logo %s', (variable, address) => {
  expect(tenantLogo(variable, 'https://pbx.test/')).toBe(address)
})

test("a soft brand's page that is no web address is no link", () => {
  const logo = brandLogo(BrandEdition.TROVANIC, { companyPage: 'javascript:alert(1)' }, '/logo.png')
  expect(logo).toEqual({ picture: '/logo.png', company: '' })
})
