// How the text of a mail can be formatted: the browser's own editing commands, by their names.

export const EditorCommand = {
  BOLD: 'bold',
  ITALIC: 'italic',
  UNDERLINE: 'underline',
  JUSTIFY_LEFT: 'justifyLeft',
  JUSTIFY_CENTER: 'justifyCenter',
  JUSTIFY_RIGHT: 'justifyRight',
  JUSTIFY_FULL: 'justifyFull',
} as const
export type EditorCommand = (typeof EditorCommand)[keyof typeof EditorCommand]

/** What the form asks of the editor. */
export interface EditorApi {
  focus(): void
  run(command: EditorCommand): void
  isActive(command: EditorCommand): boolean
  /** What stands above it. */
  insertForwardedEmail(head: string): Promise<void>
  /** The mail itself, once it is clean. */
  fillForwardedEmail(html: string): void
  /** Undo takes it away, and whoever empties it, too. */
  hasForwardedEmail(): boolean
  getHtml(): string
  getText(): string
}
