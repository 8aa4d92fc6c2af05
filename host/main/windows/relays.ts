// Lets the other windows follow the main window's theme and language.
import * as z from 'zod'
import { aboutWindowManager } from '#host/customWindows/about.ts'
import { handle } from '#host/main/requests.ts'
import { push, windowOf } from '#host/main/windows/windows.ts'

export function setupRelays(): void {
  handle('broadcastTheme', { from: ['main'], args: [z.string()] }, ([theme]) =>
    aboutWindowManager.sendTheme(theme),
  )
  handle('broadcastLanguage', { from: ['main'], args: [z.string()] }, ([language]) => {
    aboutWindowManager.sendLanguage(language)
    push(windowOf('feedback'), 'onFeedbackLanguage', language)
  })
}
