// Starts the program on Linux under X11 wherever there is X11, which Wayland's desktops have as well. Wayland lets no
// program place, raise or keep on top a window, as the card of a ringing call needs. Electron chooses before it runs any
// code of ours, so the choice has to be in its command line.
import { chmodSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const script = (program: string) => `#!/bin/sh
here=$(dirname "$(readlink -f "$0")")
if [ -n "$DISPLAY" ]; then
  set -- --ozone-platform=x11 "$@"
fi
exec "$here/${program}" "$@"
`

/** Puts the script in the program's place. */
export function addStartScript(folder: string, name: string): void {
  const path = join(folder, name)
  renameSync(path, `${path}.bin`)
  writeFileSync(path, script(`${name}.bin`))
  chmodSync(path, 0o755)
}
