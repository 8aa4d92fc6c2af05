// What is left of a half-filled record when its call ends.
import { expect, test } from 'vitest'
import type { DataModel } from '#ui/crm/crm.wire.ts'
import { leaveRecords, leaveRecordsOfOtherCalls } from '#ui/crm/engine/unfinishedRecords.ts'
import { injectFieldValues, setDefaultFieldValues } from '#ui/crm/records/workingCopy.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'

const visibility = { view: true, create: true, edit: true, required: false }
const model = { fields: [{ id: 'name', type: 'string', visibility }] } as unknown as DataModel
const record = { id: '1', type: 'lead', title: '' }

test('a call leaves only records in which the user has changed something, and no other call’s', () => {
  const values = { name: 'Helga' }
  const begin = (key: string, conversationId: string, typed?: string, isNew = true) => {
    const fields = isNew ? setDefaultFieldValues(model) : injectFieldValues(model, values)
    if (fields[0] && typed !== undefined) fields[0].value = typed
    drafts.crm.set(key, {
      type: 'lead',
      ...(!isNew && { edited: { record: record as never, values } }),
      place: { integrationId: 'crm', customerId: '1', conversationId, channel: OmniChannel.VOICE },
      fields,
      madeFrom: JSON.stringify(model),
    })
  }
  begin('new', 'a', 'Hel')
  begin('new, empty', 'a')
  begin('changed', 'a', 'Helga B.', false)
  begin('as it was', 'a', undefined, false)
  begin('elsewhere', 'b', 'Hel')
  const left = () => [...drafts.crm].map(([key, { isLeft = false }]) => [key, isLeft])
  leaveRecords('a')
  expect(left()).toEqual([
    ['new', true],
    ['changed', true],
    ['elsewhere', false],
  ])
  leaveRecordsOfOtherCalls(new Set(['b']))
  expect(left().at(-1)).toEqual(['elsewhere', false])
  leaveRecordsOfOtherCalls(new Set())
  expect(left().at(-1)).toEqual(['elsewhere', true])
})
