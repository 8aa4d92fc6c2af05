// The one contract of what crosses the bridge between the host and the pages that get `desktopAPI`.
import type { AppListeners, AppNotices, AppPushes, AppRequests, AppValues } from '#host/types/app.ts'
import type {
  AssistantListeners,
  AssistantNotices,
  AssistantPushes,
  AssistantRequests,
} from '#host/types/assistant.ts'
import type { CallStackListeners, CallStackNotices, CallStackPushes } from '#host/types/callStack.ts'
import type { DataListeners, DataNotices, DataPushes, DataRequests } from '#host/types/data.ts'
import type { LogListeners, LogNotices, LogPushes, LogRequests } from '#host/types/logs.ts'
import type { Asked } from '#host/types/members.ts'
import type {
  NotificationAnswers,
  NotificationListeners,
  NotificationNotices,
  NotificationPushes,
  NotificationRequests,
} from '#host/types/notifications.ts'
import type { TrayListeners, TrayNotices, TrayPushes, TrayRequests } from '#host/types/tray.ts'
import type { UpdateListeners, UpdateNotices, UpdatePushes } from '#host/types/updates.ts'
import type {
  WindowAnswers,
  WindowListeners,
  WindowNotices,
  WindowPushes,
  WindowRequests,
} from '#host/types/windows.ts'

/** What a page asks and the host answers, written as the host's handler sees it. */
export interface HostRequests
  extends
    AppRequests,
    DataRequests,
    LogRequests,
    NotificationRequests,
    TrayRequests,
    WindowRequests,
    AssistantRequests {}

/** What a page tells the host without waiting. */
export interface HostNotices
  extends
    AppNotices,
    DataNotices,
    LogNotices,
    NotificationNotices,
    TrayNotices,
    CallStackNotices,
    WindowNotices,
    UpdateNotices,
    AssistantNotices {}

/** What the host pushes to a page, named after the member that listens for it. */
export interface HostPushes
  extends
    AppPushes,
    DataPushes,
    LogPushes,
    NotificationPushes,
    TrayPushes,
    CallStackPushes,
    WindowPushes,
    UpdatePushes,
    AssistantPushes {}

/** What the host pushes to those who wait for one id. */
export interface HostAnswers extends NotificationAnswers, WindowAnswers {}

/** The members that are more than a message: subscriptions, removals, and answers that are reshaped on the way. */
interface PageMembers
  extends
    AppListeners,
    DataListeners,
    LogListeners,
    NotificationListeners,
    TrayListeners,
    CallStackListeners,
    WindowListeners,
    UpdateListeners,
    AssistantListeners {}

/** The object that pages find as `window.desktopAPI`; in the browser edition there is none. */
export interface DesktopAPI
  extends AppValues, Omit<Asked<HostRequests>, keyof PageMembers>, HostNotices, PageMembers {}

declare global {
  interface Window {
    readonly desktopAPI?: DesktopAPI
  }
}
