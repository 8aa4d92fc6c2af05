// What the tray knows of the signed-in user. The main window tells it, a few fields at a time.
import * as z from 'zod'
import type { Contact, Thread } from '#host/types/people.ts'
import type { TrayMenuInfo, UnreadChatSession, UnreadSmsSession } from '#host/types/tray.ts'

export type TrayInfo = Omit<TrayMenuInfo, 'currentUser'> & { currentUser?: Contact }

export const signedOutInfo: Readonly<TrayInfo> = {
  userLoggedOut: true,
  unreadChatSessions: [],
  unreadThreads: [],
  unreadSmsSessions: [],
  numberOfMissedCalls: 0,
  numberOfVoicemails: 0,
  numberOfMeetingInvites: 0,
  currentPresenceStatus: 0,
  isDndEnabled: false,
  currentDuration: 0,
}

/** The tray reads a field or two of these records, and hands them back whole when they are clicked. */
const having = <Whole>(read: z.ZodRawShape) =>
  z.custom<Whole>((given) => z.object(read).safeParse(given).success)

const unread = z.number()

export const trayUpdate = z
  .object({
    userLoggedOut: z.boolean(),
    unreadChatSessions: z.array(having<UnreadChatSession>({ name: z.string(), unread })),
    unreadThreads: z.array(having<Thread>({ name: z.string(), unread })),
    unreadSmsSessions: z.array(having<UnreadSmsSession>({ remote_number: z.string(), unread })),
    numberOfMissedCalls: z.number(),
    numberOfVoicemails: z.number(),
    numberOfMeetingInvites: z.number(),
    currentPresenceStatus: z.number(),
    currentUser: having<Contact>({}),
    isDndEnabled: z.boolean(),
    currentDuration: z.number(),
  })
  .partial()

/** Signing out leaves nothing of the user: the tray is there for whoever sits down next. */
export function updated(info: TrayInfo, update: Partial<TrayMenuInfo>): TrayInfo {
  if (update.userLoggedOut) return signedOutInfo
  const given = Object.entries<unknown>(update).filter(([, value]) => value !== undefined)
  return { ...info, ...Object.fromEntries(given) }
}
