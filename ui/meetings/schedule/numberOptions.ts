// Numbers to choose from.

export const numbersTo = (last: number, labelOf: (value: number) => string = String) =>
  Array.from({ length: last }, (_, index) => ({ value: index + 1, label: labelOf(index + 1) }))
