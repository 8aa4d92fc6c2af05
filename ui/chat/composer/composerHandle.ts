// What the view around a composer can ask of it.

export interface ComposerHandle {
  focusMessageBox(): void
  /** Attaches the files of a paste or a drop. */
  handlePaste(event: ClipboardEvent | DragEvent): void
  /** Ends a reply and keeps the text; ends an edit and empties it. */
  clearReplyContext(): void
}
