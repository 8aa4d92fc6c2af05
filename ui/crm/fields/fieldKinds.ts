// For each type of field, what shows it and what edits it. A field of another type appears nowhere.
import { defineAsyncComponent, type Component } from 'vue'
import MutableArrayLabeledListField from '#ui/crm/fields/editors/MutableArrayLabeledListField.vue'
import MutableBooleanField from '#ui/crm/fields/editors/MutableBooleanField.vue'
import MutableRelationToOneField from '#ui/crm/fields/editors/MutableRelationToOneField.vue'
import MutableTextField from '#ui/crm/fields/editors/MutableTextField.vue'
import ReadOnlyArrayLabeledListField from '#ui/crm/fields/views/ReadOnlyArrayLabeledListField.vue'
import ReadOnlyBooleanField from '#ui/crm/fields/views/ReadOnlyBooleanField.vue'
import ReadOnlyTextField from '#ui/crm/fields/views/ReadOnlyTextField.vue'
import ReadOnlyTimestampField from '#ui/crm/fields/views/ReadOnlyTimestampField.vue'

interface FieldKind {
  /** Takes `description` and `value`. */
  view: Component
  /** Changes its model, a `WorkingField`, in place. Without one, forms show the view. */
  editor?: Component
}

const text = { view: ReadOnlyTextField, editor: MutableTextField }
const labeledList = { view: ReadOnlyArrayLabeledListField, editor: MutableArrayLabeledListField }

const fieldKinds = new Map<string, FieldKind>(
  Object.entries({
    string: text,
    integer: text,
    float: text,
    bool: { view: ReadOnlyBooleanField, editor: MutableBooleanField },
    timestamp: {
      view: ReadOnlyTimestampField,
      // The date picker loads with the first form that has a date.
      editor: defineAsyncComponent(() => import('#ui/crm/fields/editors/MutableTimestampField.vue')),
    },
    to_one: { view: ReadOnlyTextField, editor: MutableRelationToOneField },
    to_many: { view: ReadOnlyTextField },
    array_labeled_list: labeledList,
    list: labeledList,
  }),
)

export const getObjectFieldComponent = (fieldType: string): FieldKind | undefined => fieldKinds.get(fieldType)
