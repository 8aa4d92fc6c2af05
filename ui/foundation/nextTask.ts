// A break in long work, in which the page can answer the user.

/** No timer: in a tab that is hidden each of those lasts a second. */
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
 * For what the user waits for. The break still lets clicks and keys through, but not the thousands of frames with which a
 * PBX begins a session: they have their turn afterwards.
 */
export async function shortBreak(): Promise<void> {
  // Not every browser has it.
  const { scheduler } = globalThis as { scheduler?: { yield?: () => Promise<void> } }
  await (scheduler?.yield ? scheduler.yield() : nextTask())
}
