// @vitest-environment happy-dom
import '#ui/testing/desktopPage.ts'
import '#ui/testing/store.ts'
import '#ui/state/pinia.ts'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import UpdateAlert from '#ui/shell/notices/UpdateAlert.vue'
import { decodeReleaseNotes } from '#ui/shell/notices/releaseNotes.ts'
import { mount } from '#ui/testing/mount.ts'
import { useUpdateServiceStore } from '#ui/updates/engine/updateService.ts'

test('each step of an update is asked for once, and can be asked for again after any failure', async () => {
  const host = Object.assign(desktopAPI!, { checkForUpdates: vi.fn(), relaunchAndInstall: vi.fn() })
  const update = useUpdateServiceStore()
  update.setQelmUpdateInfo({ deadline: Date.now() / 1000 + 36 * 3600 })
  const { root } = mount(UpdateAlert)
  const doubleClick = async () => {
    for (let click = 0; click < 2; click++) {
      await nextTick()
      root.querySelector('button')?.click()
    }
  }
  expect(root.textContent).toMatch(/Update required.*1 day left.*Update now/)

  for (const asked of [1, 2, 3]) {
    await doubleClick()
    expect(host.checkForUpdates).toHaveBeenCalledTimes(asked)
    update.setUpdateError('The same each time')
  }
  update.setUpdateDownloadProgress(57.6)
  await nextTick()
  expect([root.textContent, root.querySelector('button')]).toEqual([expect.stringContaining('(58%)'), null])
  update.setUpdateDownloaded(true)
  await doubleClick()
  expect(host.relaunchAndInstall).toHaveBeenCalledOnce()
})

test('release notes keep their accents in either encoding', () => {
  const encoded = (['utf8', 'latin1'] as const).map((encoding) =>
    Buffer.from('Été', encoding).toString('base64'),
  )
  expect([...encoded, '%%'].map(decodeReleaseNotes)).toEqual(['Été', 'Été', ''])
})
