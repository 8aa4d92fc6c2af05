// Whether the desktop shows icons beside its clock: GNOME needs an add-on for that, which tells of itself on the
// session's bus.
import { spawnSync } from 'node:child_process'

const ASKING_MS = 1000
const question = [
  'call --session --dest org.freedesktop.DBus --object-path /org/freedesktop/DBus',
  '--method org.freedesktop.DBus.NameHasOwner org.kde.StatusNotifierWatcher',
].flatMap((part) => part.split(' '))

/** The add-on can be switched on and off at any time. */
export function showsTrayIcons(): boolean {
  const isGnome = process.env.XDG_CURRENT_DESKTOP?.split(':').includes('GNOME') ?? false
  if (process.platform !== 'linux' || !isGnome) return true
  const { error, stdout } = spawnSync('gdbus', question, { encoding: 'utf8', timeout: ASKING_MS })
  // Only a clear answer counts.
  return error !== undefined || stdout.trim() !== '(false,)'
}
