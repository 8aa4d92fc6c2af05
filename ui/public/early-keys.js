// Notes what is typed while the page still loads, for the field that gets the keyboard first (`ui/login/earlyKeys.ts`).
{
  const keys = []
  const note = ({ key, ctrlKey, metaKey, altKey }) => {
    if (!ctrlKey && !metaKey && !altKey) keys.push(key)
  }
  const end = () => {
    removeEventListener('keydown', note, true)
    // Whoever takes them does so in this moment.
    setTimeout(() => (keys.length = 0))
  }
  globalThis.earlyKeys = keys
  addEventListener('keydown', note, true)
  addEventListener('focusin', end, { capture: true, once: true })
  addEventListener('pointerdown', end, { capture: true, once: true })
}
