// The pictures of the tray and of its menu, as paths of files. Each has a twin of double size for sharp displays.
import { nativeTheme } from 'electron'
import { brandPicture, menuPicture } from '#host/main/resources.ts'
import { PresenceStatus } from '#host/types/presence.ts'

/**
 * The tray's picture for the system's colours of the moment. Its folder tells the colour of the picture: the light one
 * is for dark surroundings.
 */
function trayPicture(name: string): string {
  const colour = process.platform === 'linux' || nativeTheme.shouldUseDarkColors ? 'light' : 'dark'
  return brandPicture(`app/tray/${colour}/16/${name}.png`)
}

const statusPictures: Record<number, string> = {
  [PresenceStatus.BUSY]: 'busy',
  [PresenceStatus.DND]: 'dnd',
  [PresenceStatus.AFK]: 'away',
}

export const getTrayIcon = (status: number): string => trayPicture(statusPictures[status] ?? 'online')
export const getTrayOfflineIcon = (): string => trayPicture('offline')
export const getTrayNotificationIcon = (): string => trayPicture('notification')

export const presenceImageName = {
  [PresenceStatus.IDLE]: 'online_im_borderless.png',
  [PresenceStatus.BUSY]: 'busy_im_borderless.png',
  [PresenceStatus.DND]: 'dnd_.png',
  [PresenceStatus.AFK]: 'afk_borderless.png',
  [PresenceStatus.CUSTOM]: 'custom_status_icon.png',
}

/** The statuses that a user can choose. */
export type ChosenStatus = keyof typeof presenceImageName

export const presencePicture = (status: ChosenStatus): string => menuPicture(presenceImageName[status])

export const phoneDndPicture = (): string =>
  menuPicture(nativeTheme.shouldUseDarkColors ? 'phone_DND_white2.png' : 'phone_DND_black2.png')
