// The types of the kit's properties that its users name.

export type ButtonColor =
  | 'blue'
  | 'green'
  | 'black'
  | 'red'
  | 'yellow'
  | 'white'
  | 'fixed-blue'
  | 'fixed-white'
  | 'grey'

export interface SelectOption<Value> {
  value: Value
  label: string
  disabled?: boolean
}

/** A badge counts unread things, missed ones, or unread ones where the user wants quiet. */
export type BadgeTone = 'accent' | 'missed' | 'quiet'
