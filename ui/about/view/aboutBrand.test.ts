// @vitest-environment happy-dom
// Where About's links lead in each kind of edition.
import { expect, test } from 'vitest'
import { aboutBrand } from '#ui/about/view/aboutBrand.ts'
import { BrandEdition } from '#ui/foundation/look/branding.ts'

const { VARNOK, TROVANIC, STAFF, VARNOK_MEETING } = BrandEdition
const home = 'https://www.pelmosystems.example'

test.each([
  [VARNOK, null, { home, support: 'mailto:support@pelmosystems.example' }],
  [STAFF, null, { home, support: 'https://support.pelmosystems.example' }],
  [VARNOK_MEETING, null, { home: '', support: '' }],
  [TROVANIC, { appName: 'Only a name' }, null],
  [TROVANIC, { helpPage: 'https://help.test' }, { home, support: 'https://help.test' }],
  [TROVANIC, { companyPage: 'javascript:alert(1)', helpPage: 'ask Nora' }, { home: '', support: '' }],
])('edition %i with the soft brand %j', (edition, softbrand, links) => {
  expect(aboutBrand(edition, softbrand).links).toEqual(links)
})
