// Who is there: the presence of one extension with the texts that show it, and that of all of them.
import { BrandEdition, Branding } from '#ui/foundation/look/branding.ts'
import { d, t, tLabel } from '#ui/foundation/internationalisation.ts'
import { PresenceStatus, type PresenceRecord, type StatusRecord } from '#ui/session/presence.wire.ts'

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const LONG_AGO = 360 * DAY

const deviceTexts = { Desktop: 'devices.desktop', Mobile: 'devices.mobile', Web: 'devices.web' } as const
type Device = keyof typeof deviceTexts
const DEVICES: readonly Device[] = ['Desktop', 'Mobile', 'Web']

const statusKeys = ['presence.available', 'presence.busy', 'presence.dnd', 'presence.away'] as const

/** A status that users choose. */
export class Status {
  status_code: number
  status_message: string

  constructor({ sc, sm }: StatusRecord) {
    this.status_code = sc
    this.status_message = sm
  }
}

export class Presence {
  readonly extension: string
  status_code: number
  status_message: string
  /** 0 never signed in, 1 signed in, else when last seen, in seconds since the epoch. */
  online_status: number
  /** 0 not signed in, 1 active, else since when away, in seconds since the epoch. */
  desktop_status: number
  mobile_status: number
  web_status: number
  status_icon: PresenceStatus
  ringing: boolean

  constructor(record: Partial<PresenceRecord> & { ex: string }) {
    this.extension = record.ex
    this.status_code = record.sc ?? 0
    this.status_message = record.sm ?? ''
    this.online_status = record.os ?? 0
    this.desktop_status = record.ds ?? 0
    this.mobile_status = record.ms ?? 0
    this.web_status = record.ws ?? 0
    this.status_icon = record.si ?? PresenceStatus.OFFLINE
    this.ringing = record.ringing ?? false
  }

  /** The text that shows for the status. There is none for a code that the PBX has made up without a text. */
  get statusMsg(): string | undefined {
    const key = statusKeys[this.status_code]
    return this.status_message || (key && t(key))
  }

  /** The programs through which somebody is signed in, by their own names. */
  get devices(): Device[] {
    const status = { Desktop: this.desktop_status, Mobile: this.mobile_status, Web: this.web_status }
    return DEVICES.filter((device) => status[device] > 0)
  }

  get devicesCommaSeparated(): string {
    return this.devices.map((device) => t(deviceTexts[device])).join(', ')
  }

  get devicesCommaSeparatedWithAnd(): string {
    const devices: string[] = this.devices
    const last = devices.splice(-2).join(` ${t('common.and')} `)
    return [...devices, last].join(', ')
  }

  get appNameWithoutWebAppended(): string {
    const { APP_NAME, APP_EDITION } = Branding
    const isOurs = APP_EDITION === BrandEdition.VARNOK || APP_EDITION === BrandEdition.TROVANIC
    return isOurs ? APP_NAME.replace(/ Web$/, '') : APP_NAME
  }

  get statusInfo(): string {
    if (this.online_status !== 1) return ''
    return `\n${tLabel('presence.status-message')} ${this.statusMsg ?? ''}`
  }

  getPresenceInfo(now: Date): string {
    if (this.online_status !== 1) return this.getLastSeenInfo(now)
    if (this.devices.length === 0) return t('presence.logged-in')
    const devices = `${this.appNameWithoutWebAppended} ${this.devicesCommaSeparatedWithAnd}`
    return t('presence.logged-in-via', { devices })
  }

  getLastSeenInfo(now: Date): string {
    const when = this.online_status === 0 ? t('presence.never') : describeTime(this.online_status, now)
    return `${tLabel('presence.last-seen')} ${when}`
  }

  getAwayFromDesktopInfo(now: Date): string {
    if (this.desktop_status <= 1) return ''
    return `\n${tLabel('presence.went-away-from-desktop')} ${describeTime(this.desktop_status, now)}`
  }
}

/** @param seconds since the epoch */
function describeTime(seconds: number, now: Date): string {
  const then = new Date(seconds * 1000)
  const passed = now.getTime() / 1000 - seconds
  if (passed < MINUTE) return t('presence.less-than-a-minute-ago')
  if (passed < HOUR) {
    const n = Math.floor(passed / MINUTE)
    return t('presence.n-minutes-ago', { n }, n)
  }
  const time = () => ({ time: d(then, 'time') })
  if (then.toDateString() === now.toDateString()) return t('presence.today-at', time(), 2)
  const yesterday = new Date(now)
  yesterday.setDate(now.getDate() - 1)
  if (then.toDateString() === yesterday.toDateString()) return t('presence.yesterday-at', time(), 2)
  if (passed < LONG_AGO) return t('presence.on-date', { date: d(then, 'shorter') })
  return t('presence.a-long-time-ago')
}

export class PresenceContainer {
  /** The presences with which the container was made, in their order. Those added later are only in `byExtension`. */
  readonly array: Presence[]
  readonly byExtension: Map<string, Presence>

  constructor(array: Presence[] = []) {
    this.array = array
    this.byExtension = new Map(array.map((presence) => [presence.extension, presence]))
  }

  getByExtension(extension: string): Presence | undefined {
    return this.byExtension.get(extension)
  }

  /** Adds a presence, unless its extension has one already. */
  add(presence: Presence): void {
    if (!this.byExtension.has(presence.extension)) this.byExtension.set(presence.extension, presence)
  }
}
