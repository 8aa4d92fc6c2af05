// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import '#ui/meetings/engine/register.ts'
import { startPresenter } from '#ui/meetings/engine/screens/index.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import ScreenSharingSelectionModal from '#ui/meetings/live/ScreenSharingSelectionModal.vue'
import { commit, store } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

vi.mock('#ui/meetings/engine/screens/index.ts', () => ({
  callOffPresenter: () => undefined,
  startCapture: vi.fn(),
  startPresenter: vi.fn(),
}))

const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('.base-dialog button')]
const press = (text: string) =>
  buttons()
    .find((one) => one.textContent.trim() === text)!
    .click()

test('windows and screens are listed apart, and the dialog stays until something is shared', async () => {
  const screens = useScreensStore()
  const source = { thumbnail: '', width: 16, height: 9 }
  screens.sources = [
    { ...source, id: 'screen:1', name: 'Left screen' },
    { ...source, id: 'window:2', name: 'Wind at the crane, all measurements' },
  ]
  commit('meeting/SET_FIELDS', { screenShareModalActive: true })
  mount(ScreenSharingSelectionModal)
  const listed = () => [...document.querySelectorAll('.picture-choice')].map((one) => one.textContent.trim())
  await vi.waitFor(() => expect(listed()).toEqual(['Wind at the crane, all me...']))
  press('Share')
  expect(startPresenter).not.toHaveBeenCalled()

  press('Wind at the crane, all me...')
  press('Entire screen')
  await vi.waitFor(() => expect(listed()).toEqual(['Left screen']))
  const shared = vi.mocked(startPresenter).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  press('Share')
  await shared.mock.results[0]?.value
  expect([screens.selectedSource?.id, store.state.meeting.screenShareModalActive]).toEqual(['window:2', true])
  press('Share')
  await vi.waitFor(() => expect(store.state.meeting.screenShareModalActive).toBe(false))
  expect(screens.selectedSource).toBeNull()
})
