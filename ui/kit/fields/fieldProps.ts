// What every field with a label takes.

export interface FieldProps {
  /** Left out only where the owner labels the field, by its `id`. */
  label?: string
  /** Stands beside the label: "optional". */
  note?: string
  /** The label is there for screen readers only, since the field's place explains it to others. */
  hideLabel?: boolean
  hint?: string
  /** Takes the hint's place. */
  error?: string
  /** What is wrong with the value is said elsewhere. */
  invalid?: boolean
  id?: string
}
