// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest'
import { i18n } from '#ui/foundation/internationalisation.ts'
import DateFilter from '#ui/tables/filters/DateFilter.vue'
import { mount } from '#ui/testing/mount.ts'

test('a screen reader reads the calendar in the language of the screen', async () => {
  await i18n.show('fr')
  // The language is shared by the whole page, so it is set back even when an expectation fails.
  onTestFinished(() => i18n.show('en'))
  // Months count from 0, so 4 is May, the "mai" expected below. The filter's value is in seconds,
  // hence the division.
  const columnFilterValue = new Date(2027, 4, 13).getTime() / 1000
  const { root } = mount(DateFilter, { title: 'Depuis', meta: {}, cellValues: () => [], columnFilterValue })
  // The labels are read only once the calendar has drawn its days.
  await vi.waitUntil(() => root.querySelector('[role="gridcell"]'))
  const labels = [...root.querySelectorAll('[aria-label]')].map((part) => part.getAttribute('aria-label'))
  expect(labels.slice(0, 5)).toEqual(['Depuis', '-1\u00A0mois', 'mai-mois', '2027-année', '+1\u00A0mois'])
})
