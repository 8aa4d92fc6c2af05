// A blinking caret has the window drawn twice a second, all day long. So it stands still once the user has left off.

const BLINKS_FOR_MS = 10_000

/** To be called once for each page. */
export function letCaretRest(): void {
  const resting = new CSSStyleSheet({ disabled: true })
  resting.replaceSync(':focus { caret-animation: manual }')
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, resting]
  let timer: ReturnType<typeof setTimeout> | undefined
  function wake(): void {
    resting.disabled = true
    clearTimeout(timer)
    timer = setTimeout(() => (resting.disabled = false), BLINKS_FOR_MS)
  }
  for (const event of ['focusin', 'keydown', 'pointerdown']) addEventListener(event, wake, { capture: true })
}
