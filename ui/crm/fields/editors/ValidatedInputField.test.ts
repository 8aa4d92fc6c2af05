// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { ObjectField } from '#ui/crm/crm.wire.ts'
import ValidatedInputField from '#ui/crm/fields/editors/ValidatedInputField.vue'
import { mount } from '#ui/testing/mount.ts'

test('a record gets a phone number as it is dialled from everywhere', () => {
  const fieldData: ObjectField = {
    id: 'phone',
    label: 'Phone',
    type: 'string',
    logic_type: 'phone',
    edit_type: 'text',
    visibility: { view: true, create: true, edit: true, required: false },
  }
  const save = vi.fn()
  const { root } = mount(ValidatedInputField, {
    fieldData,
    fieldValue: '+49 (0)30 1234-567',
    inputValid: true,
    'onUpdate:fieldValue': save,
  })
  root.querySelector('input')?.dispatchEvent(new Event('change', { bubbles: true }))
  expect(save).toHaveBeenCalledWith('+49301234567')
})
