// The numbers from 1 on, as options of a select field.

export const numbersTo = (last: number, labelOf: (value: number) => string = String) =>
  Array.from({ length: last }, (_, index) => ({ value: index + 1, label: labelOf(index + 1) }))
