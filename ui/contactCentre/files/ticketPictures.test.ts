// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { showInlinePictures, withoutShownPictures } from '#ui/contactCentre/files/ticketPictures.ts'
import { FileAttachment } from '#ui/contactCentre/records/fileAttachment.ts'
import { fetchPicture } from '#ui/widgets/attachments/thumbnails.ts'

vi.mock('#ui/contactCentre/engine/client/service.ts')
vi.mock('#ui/widgets/attachments/thumbnails.ts', { spy: true })

test('pictures in the text of a mail show beside one whose id makes no sense, and go out as they came', async () => {
  vi.mocked(fetchPicture).mockResolvedValue('data:image/png;base64,AAAA')
  const came = '<img src="cid:100%.png"><img src="cid:my%20logo.png@01DB" width="90">'
  document.body.innerHTML = came
  showInlinePictures(document, [new FileAttachment({ id: '7', type: 'image', name: 'my logo.png', size: 1 })])
  await vi.waitFor(() => expect(document.body.innerHTML).toContain('srcset="data:'))
  expect(withoutShownPictures(document.body.innerHTML)).toBe(came)
})
