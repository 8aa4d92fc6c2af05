// Waiting and switching chats inside the page: the browser driver's own helpers would add to the times and the heap
// that are measured.

declare global {
  /** Gives the milliseconds that it took. */
  var until: (isDone: () => unknown) => Promise<number>
  /** Resolves when the group in that row of the list is shown. */
  var switchTo: (row: number) => Promise<void>
  /** Presses the button of that name as soon as there is one. */
  var pressButton: (name: string) => Promise<void>
}

export function installSteps(): void {
  globalThis.until = async (isDone) => {
    const start = performance.now()
    while (!isDone()) {
      if (performance.now() - start > 30_000) throw new Error(`Never true: ${String(isDone)}`)
      await new Promise((resolve) => setTimeout(resolve, 2))
    }
    return performance.now() - start
  }
  globalThis.switchTo = async (at) => {
    const name = document.querySelectorAll<HTMLElement>('#conversationsSidebar .row-name')[at]
    const wanted = name?.textContent.replace('Group ', 'group-')
    const isOpen = () => location.pathname.endsWith(`/${wanted}`)
    const list = () => document.querySelector('#chat-messages-list:has([data-message-id])')
    // Each chat gets a list of its own, so another list shows that the switch is done.
    const former = isOpen() ? null : list()
    name?.click()
    await until(() => isOpen() && list() && list() !== former)
  }
  globalThis.pressButton = async (name) => {
    const button = () =>
      [...document.querySelectorAll('button')].find(
        (one) => [one.ariaLabel, one.textContent.trim()].includes(name) && one.checkVisibility(),
      )
    await until(button)
    button()?.click()
  }
}
