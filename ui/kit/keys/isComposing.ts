// Whether a key belongs to an input method, as the Enter that chooses the characters of a Japanese word.

/** What a browser tells instead of the key. */
const INPUT_METHOD = 229

export const isComposing = (event: KeyboardEvent): boolean =>
  // oxlint-disable-next-line typescript/no-deprecated -- Safari tells of the key that ends a composition after its end
  event.isComposing || event.keyCode === INPUT_METHOD
