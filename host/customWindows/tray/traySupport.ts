// Whether the desktop shows icons beside its clock: GNOME needs an add-on for that, which tells of itself on the
// session's bus.
import { spawnSync } from 'node:child_process'

const ASKING_MS = 1000
const question = [
  'call --session --dest org.freedesktop.DBus --object-path /org/freedesktop/DBus',
  '--method org.freedesktop.DBus.NameHasOwner org.kde.StatusNotifierWatcher',
].flatMap((part) => part.split(' '))

/** Asks each time, since the user can switch the add-on on and off. */
export function showsTrayIcons(): boolean {
  const isGnome = process.env.XDG_CURRENT_DESKTOP?.split(':').includes('GNOME') ?? false
  if (process.platform !== 'linux' || !isGnome) return true
  const { error, stdout } = spawnSync('gdbus', question, { encoding: 'utf8', timeout: ASKING_MS })
  // Only a clear no hides the icon: where nobody answers, it is taken to show.
  return error !== undefined || stdout.trim() !== '(false,)'
}
