// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'
import { loginActor } from '#ui/login/engine/loginActor.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { tryToLogOut } from '#ui/shell/userMenu/tryToLogOut.ts'

test('a device that the second factor remembers is signed out only after a yes', async () => {
  const send = vi.spyOn(loginActor, 'send').mockReturnValue()
  const { handleCancel, handleConfirm } = useConfirmDialog()
  TokenStorageService.setAuthToken('remembered')
  const sent: number[] = []
  for (const answer of [handleCancel, () => handleConfirm(false)]) {
    const asking = tryToLogOut()
    answer()
    await asking
    sent.push(send.mock.calls.length)
  }
  expect(sent).toEqual([0, 1])
})
