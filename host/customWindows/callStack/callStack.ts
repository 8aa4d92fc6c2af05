// What the main window and the call stack have to say to each other. The calls themselves stay in the main window.
import * as z from 'zod'
import { CallStackManager } from '#host/customWindows/callStack/callStackManager.ts'
import { focusWindow } from '#host/main/windows/focusWindow.ts'
import { handle, passedOn } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { pushToMain } from '#host/main/windows/windows.ts'
import type { CallClickPayload, SerializedCallSession } from '#host/types/callStack.ts'

export const callStack = new CallStackManager()

const payload = z.object({
  sessions: z.array(passedOn<SerializedCallSession>()),
  theme: z.string(),
  hasActiveCalls: z.boolean(),
})

const action = z.enum([
  'answer',
  'hangup',
  'hold',
  'resume',
  'mute',
  'unmute',
  'cancel-transfer',
  'complete-transfer',
])

export function setupCallStack(): void {
  handle('updateCallStackData', { from: ['main'], args: [payload] }, ([data]) =>
    callStack.updateCallStackData(data),
  )
  handle('updateCallStackTheme', { from: ['main'], args: [z.string()] }, ([theme]) => {
    state.theme = theme
    callStack.updateTheme(theme)
  })

  handle('resizeCallStack', { from: ['callStack'], args: [z.number()] }, ([height]) =>
    callStack.resizeWindow(height),
  )
  handle('hideCallStack', { from: ['callStack'], args: [] }, () => callStack.hideByUser())
  handle(
    'sendCallStackCallClicked',
    { from: ['callStack'], args: [passedOn<CallClickPayload>()] },
    ([call]) => {
      pushToMain('onCallStackCallClicked', call)
      focusWindow(state.mainWindow)
    },
  )
  handle('sendDetachedToastAction', { from: ['callStack'], args: [action, z.string()] }, ([action, uid]) =>
    pushToMain('onDetachedToastAction', { action, uid }),
  )
}
