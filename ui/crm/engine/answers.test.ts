// The service's answers, as different CRMs have them.
import { expect, test } from 'vitest'
import { readDataModels, readHits, readIntegrations, readLink } from '#ui/crm/engine/answers.ts'

const marcus = { id: '101', type: 'contact', title: 'Marcus Bell', emails: [], phones: ['12025550100'] }

test.each([
  [[{ ...marcus, last_modified_timestamp: 7, unlinked: false }]],
  [{ ...marcus, id: 101, emails: null, phones: 12025550100, last_modified_timestamp: '7', unlinked: '0' }],
])('the record that is linked is read from %j', (objects) => {
  const hits = [{ ...marcus, last_modified_timestamp: 7, unlinked: false }]
  expect([readHits(structuredClone(objects)), readLink({ objects }).objects]).toEqual([hits, hits])
})

test('a type of record has its one field, whose switches may be digits', () => {
  const fields = {
    id: 5,
    type: 'string',
    visibility: { view: '1', create: 0, edit: '0', required: false },
    list: { items: { id: 1, value: 'New' }, multiselect: '0', default: [] },
  }
  expect(readDataModels({ id: 'lead', fields })).toMatchObject([
    {
      id: 'lead',
      fields: [
        {
          id: '5',
          visibility: { view: true, create: false, edit: false, required: false },
          list: { items: [{ id: '1', value: 'New' }], multiselect: false },
        },
      ],
    },
  ])
})

test('nothing is an empty list; what is no list is a failure', () => {
  expect(readIntegrations(null)).toEqual([])
  for (const answer of [{ message: 'Try later' }, {}, '<html>', undefined])
    expect(() => readIntegrations(answer)).toThrow('no list')
})
