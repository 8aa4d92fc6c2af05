// What the fields and buttons of the sign-in views offer to the view around them.
export interface Focusable {
  focus(): void
}
