import { beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'

/** Loads the module anew for each tab, as a page of its own would. Node's locks and channels reach all of them. */
function openTab(): Promise<typeof import('#ui/foundation/system/otherTabs.ts')> {
  vi.resetModules()
  return import('#ui/foundation/system/otherTabs.ts')
}

const [first, second] = [await openTab(), await openTab()]
const [call, meeting, phone] = [ref(false), ref(false), ref(false)]
first.tellOtherTabs('call', () => call.value)
first.tellOtherTabs('session-with-meeting', () => meeting.value)
first.tellOtherTabs('phone', () => phone.value)

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  call.value = meeting.value = phone.value = false
})

async function askBefore({ findBusyTab }: typeof first): Promise<string | undefined> {
  const answer = findBusyTab()
  for (let times = 0; times < 20; times++) {
    await new Promise(setImmediate)
    await vi.advanceTimersByTimeAsync(200)
  }
  return answer
}

test('a sign-in hears what it would end in another tab, but not of what its own tab has, or one that is just going', async () => {
  meeting.value = true
  await vi.waitFor(async () => expect(await askBefore(second)).toBe('meeting'))
  expect(await askBefore(first)).toBeUndefined()
  call.value = true
  await vi.waitFor(async () => expect(await askBefore(second)).toBe('call'))

  setTimeout(() => (call.value = meeting.value = false), 1500)
  expect(await askBefore(second)).toBeUndefined()
})

test('a tab knows when the user begins to speak in another one, and when that is over', async () => {
  const told: boolean[] = []
  const own = vi.fn<(isSo: boolean) => void>()
  second.followOtherTabs('phone', (isSo) => told.push(isSo))
  first.followOtherTabs('phone', own)
  for (const isSpeaking of [true, false, true, false]) {
    phone.value = isSpeaking
    await vi.waitFor(() => expect(told.at(-1)).toBe(isSpeaking))
  }
  expect(own).not.toHaveBeenCalledWith(true)
})
