// A break in long work, in which the page can answer the user.

/** Resolves in a new task. It uses no timer, since each timer takes a second in a hidden tab. */
export function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.addEventListener('message', () => {
      port1.close()
      resolve()
    })
    port1.start()
    port2.postMessage(null)
  })
}

/**
 * A short break in work that the user waits for. It lets clicks and keys through, but not the thousands of frames with which a
 * PBX begins a session: they have their turn afterwards.
 */
export async function shortBreak(): Promise<void> {
  // Not every browser has `scheduler.yield`.
  const { scheduler } = globalThis as { scheduler?: { yield?: () => Promise<void> } }
  await (scheduler?.yield ? scheduler.yield() : nextTask())
}
