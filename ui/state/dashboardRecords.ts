// What the main window keeps in the page storage for the dashboards, those in windows of their own included. The records
// outlive a sign-out: the same user finds them again.
import { parseRecord } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'
import type { QueueRecord, RingGroupRecord } from '#ui/session/configuration.wire.ts'
import type { DashboardMode, RefreshRates } from '#ui/state/dashboard.ts'

/** The user's id follows each of these. */
const Key = {
  DATA: 'cc-lite-data',
  CONFIG: 'cc-lite-config',
  DASHBOARD_STATE: 'cc-lite-dashboard-state',
  REFRESH_RATES: 'cc-lite-refresh-rates',
} as const
type Key = (typeof Key)[keyof typeof Key]

interface ErgsAndQueues {
  ergs: readonly RingGroupRecord[]
  queues: readonly QueueRecord[]
}

interface Config {
  /** The address of the PBX. */
  serverIp: string
  tenantCode: string
  edition: number | null
}

interface DashboardState {
  mode: DashboardMode
  selectedErg: RingGroupRecord | null
  selectedQueue: QueueRecord | null
}

/** Undefined where nothing readable is stored. */
const read = <Stored>(key: Key, userId: string) =>
  parseRecord(userId && localStorage.getItem(`${key}-${userId}`)) as Partial<Stored> | undefined

function write(key: Key, userId: string, record: object): void {
  if (!userId) return
  try {
    localStorage.setItem(`${key}-${userId}`, JSON.stringify(record))
  } catch (error) {
    logger.app.warn(`Saving the record ${key} failed`, { error: String(error) })
  }
}

export const CCLiteStorageService = {
  getErgsAndQueues: (userId: string) => read<ErgsAndQueues>(Key.DATA, userId),
  /** The other list stays as it is stored. */
  setErgsAndQueues: (userId: string, lists: Partial<ErgsAndQueues>): void =>
    write(Key.DATA, userId, { ...read(Key.DATA, userId), ...lists }),
  getConfig: (userId: string) => read<Config>(Key.CONFIG, userId),
  saveConfig: (userId: string, config: Config): void => write(Key.CONFIG, userId, { userId, ...config }),
  getDashboardState: (userId: string) => read<DashboardState>(Key.DASHBOARD_STATE, userId),
  saveDashboardState: (userId: string, state: DashboardState): void =>
    write(Key.DASHBOARD_STATE, userId, state),
  getDashboardRefreshRates: (userId: string) => read<RefreshRates>(Key.REFRESH_RATES, userId),
  /** The others stay as they are stored. */
  setDashboardRefreshRates: (userId: string, rates: Partial<RefreshRates>): void =>
    write(Key.REFRESH_RATES, userId, { ...read(Key.REFRESH_RATES, userId), ...rates }),
}
