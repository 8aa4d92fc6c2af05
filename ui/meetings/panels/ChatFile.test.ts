// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { h, reactive } from 'vue'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'
import type { FileMessage } from '#ui/meetings/engine/chat/files.ts'
import { retryUpload } from '#ui/meetings/engine/chat/index.ts'
import ChatFile from '#ui/meetings/panels/ChatFile.vue'
import { mount } from '#ui/testing/mount.ts'
import { provideFileOpening } from '#ui/widgets/files/useFileOpening.ts'

vi.mock('#ui/meetings/engine/chat/index.ts', () => ({
  describe: vi.fn(),
  download: vi.fn(),
  retryUpload: vi.fn(),
}))

test('a double click on "Cancel" doesn’t send the file again', () => {
  const file = {
    name: 'a.txt',
    size: 1,
    type: 'text/plain',
    url: '',
    status: FileStatus.UPLOAD_FAILED,
    progress: 0,
  }
  const message: FileMessage = reactive({ id: '1', from: 'own', timestamp: 0, body: '', file })
  const { root } = mount({ setup: () => (provideFileOpening(), () => h(ChatFile, { message })) })
  const retry = root.querySelector('[aria-label="Try again"]')
  retry?.dispatchEvent(new MouseEvent('click', { detail: 2 }))
  expect(retryUpload).not.toHaveBeenCalled()
  retry?.dispatchEvent(new MouseEvent('click', { detail: 1 }))
  expect(retryUpload).toHaveBeenCalledOnce()
})
