// Keeps Tab from stopping at each of many like controls.

/** Called while Tab goes down: this press finds none of the elements. */
export function passOver(elements: readonly Element[]): void {
  const setInert = (isInert: boolean) =>
    elements.forEach((element) => element.toggleAttribute('inert', isInert))
  setInert(true)
  setTimeout(setInert, 0, false)
}
