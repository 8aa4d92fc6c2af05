// The small windows that ask one question each outside the main window, and the way of their answers to the main
// window. There is at most one for each id.
import { screen, type BrowserWindow, type Size } from 'electron'
import * as z from 'zod'
import { focusWindow } from '#host/main/focusWindow.ts'
import { pageAddress } from '#host/main/pages.ts'
import { createPageWindow } from '#host/main/pageWindow.ts'
import { handle } from '#host/main/requests.ts'
import { state } from '#host/main/state.ts'
import { WindowPreferences } from '#host/main/windowBounds.ts'
import { answerInMain, push, type WindowRole } from '#host/main/windows.ts'
import type { MeetingInviteData } from '#host/types/customWindowApi.ts'
import { PRESENCE_WINDOW } from '#host/types/presence.ts'
import { t } from '#host/utils/i18n.ts'

interface PopUp {
  role: WindowRole
  page: string
  width: number
  height: number
  /** Pushes the question to the page once it listens. */
  ask: (window: BrowserWindow) => void
}

const popUps = new Map<string, BrowserWindow>()

/** Brings the pop-up of this id to the front when it is open already; its texts stay as they were. */
export async function showPopUp(id: string, { role, page, width, height, ask }: PopUp): Promise<void> {
  const open = popUps.get(id)
  if (open) {
    focusWindow(open)
    return
  }
  const window = createPageWindow(role, {
    width,
    height,
    show: false,
    frame: false,
    transparent: true,
    resizable: false,
    maximizable: false,
    alwaysOnTop: true,
    webPreferences: { devTools: false },
  })
  popUps.set(id, window)
  window.once('closed', () => {
    if (popUps.get(id) === window) popUps.delete(id)
  })
  centerWindow(window, { width, height })
  window.once('ready-to-show', () => {
    window.show()
    // It comes up above all windows and then lies among them.
    window.setAlwaysOnTop(false)
  })
  await window.loadURL(pageAddress(page)).catch((error: unknown) => {
    // It may be closed before it has loaded: the meeting is over, or the user joined it elsewhere.
    if (window.isDestroyed()) return
    // Else the next question of this id would go to a window that shows nothing.
    window.destroy()
    throw error
  })
  ask(window)
}

/** On the whole primary display, whatever a taskbar takes of it. */
function centerWindow(window: BrowserWindow, { width, height }: Size): void {
  const { bounds } = screen.getPrimaryDisplay()
  const [left, top] = [(bounds.width - width) / 2, (bounds.height - height) / 2]
  window.setPosition(bounds.x + Math.round(left), bounds.y + Math.round(top))
}

function closePopUp(id: string): void {
  popUps.get(id)?.close()
  popUps.delete(id)
}

export function setupPopUps(): void {
  handle(
    'openMeetingInviteWindow',
    { from: ['main'], args: [z.string(), z.string(), z.string()] },
    ([time, name, meetingNumber]) =>
      showPopUp(meetingNumber, {
        role: 'meetingInvite',
        page: '/meeting-invite.html',
        width: WindowPreferences.MEETING_INVITE_WINDOW_WIDTH,
        height: WindowPreferences.MEETING_INVITE_WINDOW_HEIGHT,
        ask: (window) => push(window, 'onMeetingInviteData', invitation(time, name, meetingNumber)),
      }),
  )
  handle('closeMeetingInviteWindow', { from: ['main'], args: [z.string()] }, ([id]) => closePopUp(id))
  handle('closePresenceWindow', { from: ['main'], args: [] }, () => closePopUp(PRESENCE_WINDOW))

  handle(
    'sendMeetingInviteResponse',
    { from: ['meetingInvite'], args: [z.boolean(), z.string()] },
    ([accepted, id]) => {
      answerInMain('onMeetingInviteResponse', id, accepted)
      closePopUp(id)
      if (accepted) focusWindow(state.mainWindow)
    },
  )
  const number = z.number().optional()
  handle(
    'sendPresenceStatusResponse',
    { from: ['presence'], args: [z.string(), z.boolean(), number, number, number, z.string().optional()] },
    ([id, ...answer]) => {
      answerInMain('onPresenceStatusResponse', id, ...answer)
      closePopUp(id)
    },
  )
}

function invitation(time: string, name: string, meetingNumber: string): MeetingInviteData {
  return {
    title: t('index.meeting-invitation'),
    question: [
      t('index.you-have-been-invited-to-join-the-meeting', { time, name, escapeValue: false }),
      `${t('index.meeting-number')}: ${meetingNumber}`,
      t('index.do-you-want-to-join-the-meeting'),
    ].join('\n'),
    confirmationText: t('index.join'),
    cancelText: t('index.cancel'),
    windowId: meetingNumber,
  }
}
