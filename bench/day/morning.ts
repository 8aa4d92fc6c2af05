// From starting the program with a stored token until the user can choose a conversation.
import { MAIN_PAGE, runInPage } from '#bench/bareDriver.ts'
import { timeOfBareWindow } from '#bench/emptyWindow.ts'
import { median, ratio, type Figure } from '#bench/figure.ts'
import { CHATS } from '#bench/day/workplace.ts'
import { installSteps } from '#bench/inPage.ts'
import { messages, openChat } from '#e2e/chat/steps.ts'
import type { Stage } from '#e2e/stage.ts'

/** The program begins on the voice screen, so the user clicks the chat's tab as soon as there is one. */
async function openList(): Promise<void> {
  // Runs inside the page, where installSteps has to have put until beforehand.
  const tab = () => document.querySelector('nav .lucide-message-square')
  await until(tab)
  // The icon is an SVG element, which has no click() method. The event bubbles so that the tab
  // around it receives it.
  tab()?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  await until(() => document.querySelectorAll('#conversationsSidebar .row-name').length >= 10)
  // A timer set in a frame callback fires after that frame's work, so drawing the list is
  // included.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
}

async function startOnce(stage: Stage, home: string): Promise<number> {
  const started = performance.now()
  let took = NaN
  const program = await stage.program({
    home,
    // The time is taken before the full driver attaches, which keeps its cost out of the figure.
    async beforeAttaching(port) {
      await runInPage(port, MAIN_PAGE, installSteps, openList)
      took = performance.now() - started
    },
  })
  const { page } = program
  // Outside the measured time, this checks that the list that was shown really opens a
  // conversation.
  await openChat(page, `Group ${CHATS - 1}`)
  await messages(page)
    .locator(`[data-message-id="group-${CHATS - 1}-100"]`)
    .waitFor()
  // The next start needs the token in this folder.
  await program.stop({ keepHome: true })
  return took
}

export async function morning(stage: Stage, home: string): Promise<Figure[]> {
  const times: number[] = []
  async function start(): Promise<number> {
    const took = await startOnce(stage, home)
    times.push(took)
    return took
  }
  // The entries are evaluated in order: ratio fills times through start before median reads it.
  return [
    {
      name: 'start with a stored token to a usable list of conversations, against an empty window',
      value: await ratio(5, start, timeOfBareWindow),
      atMost: 3,
    },
    { name: 'the same in time', value: median(times), unit: 'ms' },
  ]
}
