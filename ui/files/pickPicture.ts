// Lets the user choose a picture from their computer.

/** Resolves without a file when the picker is closed. */
export function pickPicture(): Promise<File | undefined> {
  const picker = Object.assign(document.createElement('input'), { type: 'file', accept: '.jpg, .jpeg, .png' })
  return new Promise((resolve) => {
    picker.addEventListener('change', () => resolve(picker.files?.[0]))
    picker.addEventListener('cancel', () => resolve(undefined))
    picker.click()
  })
}
