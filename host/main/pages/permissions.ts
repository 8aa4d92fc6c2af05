// What pages may do with the machine. Pages from elsewhere share our storage, so only our own get camera and microphone,
// and of all devices only headsets are offered.
import { session, type Session } from 'electron'
import { isOwnPage } from '#host/main/pages/pages.ts'

const supportedHeadsetDevices = ['plantronics', 'poly', 'sennheiser', 'epos', 'jabra', 'yealink']

const isHeadset = ({ name }: { name: string }) =>
  supportedHeadsetDevices.some((vendor) => name.toLowerCase().includes(vendor))

/** Without this, a session grants its pages whatever they ask for. */
export function limitPermissions(limited: Session): void {
  // Addresses for other programs are opened only by openExternalSafe, which knows the harmless ones.
  limited.setPermissionRequestHandler((_contents, permission, decide, { requestingUrl }) =>
    decide(permission !== 'openExternal' && isOwnPage(requestingUrl)),
  )
  limited.setPermissionCheckHandler((_contents, _permission, origin) => isOwnPage(origin))
}

export function setupPermissions(): void {
  const { defaultSession } = session
  limitPermissions(defaultSession)
  defaultSession.setDevicePermissionHandler(
    ({ deviceType, device, origin }) =>
      deviceType === 'hid' && 'name' in device && isOwnPage(origin) && isHeadset(device),
  )
  // The page asks with filters of its own; the user chose by plugging the headset in.
  defaultSession.on('select-hid-device', (event, { deviceList }, choose) => {
    event.preventDefault()
    choose(deviceList.find(isHeadset)?.deviceId)
  })
}
