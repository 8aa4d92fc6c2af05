// Remembers for whom pages were asked for: an empty or refused one doesn't say to which session or thread it belongs.

export class Outstanding<Page extends { actionId: string }> {
  readonly #pages: Page[] = []

  add(page: Page): void {
    this.#pages.push(page)
  }

  /**
   * Takes out the earliest request with that action id that fits: the server answers in the order in which it was
   * asked.
   */
  take(actionId: string, fits: (page: Page) => boolean): Page | undefined {
    const at = this.#pages.findIndex((page) => page.actionId === actionId && fits(page))
    return at < 0 ? undefined : this.#pages.splice(at, 1)[0]
  }
}
