// Passes on what one window has to say to another.
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'
import { push, windowOf } from '#host/main/windows.ts'
import type { FeedbackBootstrap } from '#host/types/windows.ts'

const anyRecord = z.record(z.string(), z.unknown())
const feedbackBootstrap = z.object({
  currentUser: anyRecord,
  corvaneInfo: anyRecord.nullable(),
  edition: z.number(),
  serverIp: z.string(),
  language: z.string(),
})

export function setupRelays(): void {
  handle('broadcastTheme', { from: ['main'], args: [z.string()] }, ([theme]) =>
    push(windowOf('about'), 'onThemeChanged', theme),
  )
  handle('broadcastLanguage', { from: ['main'], args: [z.string()] }, ([language]) => {
    push(windowOf('about'), 'onLanguageChanged', language)
    push(windowOf('feedback'), 'onFeedbackLanguage', language)
  })

  /** For a feedback window that opens later. */
  let latest: FeedbackBootstrap | null = null
  handle('updateFeedbackBootstrap', { from: ['main'], args: [feedbackBootstrap] }, ([data]) => {
    latest = data
    push(windowOf('feedback'), 'onFeedbackBootstrap', data)
  })
  handle('getFeedbackBootstrap', { from: ['feedback'], args: [] }, () => latest)
  handle('updateFeedbackPopupTheme', { from: ['main'], args: [z.string()] }, ([theme]) =>
    push(windowOf('feedback'), 'onFeedbackPopupTheme', theme),
  )
}
