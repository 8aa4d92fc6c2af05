// Puts mails that are passed on below the text of a new one, so that the browser's undo takes them away again, and only them.
// A command would change a mail's looks and take seconds for a long one. So only a line break comes by command, and the mail
// follows that.

interface Part {
  lineBreak: Node | null
  /** What stood in the mail's place before it, or once the part is undone, the mail itself. */
  aside: Node[]
  isUndone: boolean
}

export function useForwardedParts(quote: () => HTMLElement | null) {
  const parts: Part[] = []
  let present: Part[] = []

  const isPresent = ({ lineBreak }: Part) => lineBreak?.isConnected ?? false

  function exchange(part: Part, place: HTMLElement): void {
    const shown = [...place.childNodes].filter((node) => node !== part.lineBreak)
    place.replaceChildren(...(part.isUndone && part.lineBreak ? [part.lineBreak] : []), ...part.aside)
    Object.assign(part, { aside: shown, isUndone: !part.isUndone })
  }

  return {
    /** Puts a mail in its place. The place must be visible, or the browser takes no command for it. */
    insert(mail: Node): void {
      const place = quote()
      if (!place) return
      const aside = [...place.childNodes]
      place.replaceChildren()
      getSelection()?.collapse(place, 0)
      // oxlint-disable-next-line typescript/no-deprecated
      document.execCommand('insertHTML', false, '<br>')
      parts.push({ lineBreak: place.firstChild, aside, isUndone: false })
      place.append(mail)
    },
    /**
     * Notes before each change which parts are there: the user may have deleted a part's line break, which undoes
     * nothing.
     */
    beforeInput(): void {
      present = parts.filter(isPresent)
    },
    afterInput({ inputType }: InputEvent): void {
      const place = quote()
      const changed = parts.find((part) =>
        part.isUndone
          ? inputType === 'historyRedo' && isPresent(part)
          : inputType === 'historyUndo' && present.includes(part) && !isPresent(part),
      )
      if (changed && place) exchange(changed, place)
    },
  }
}
