// `npm start [-- --fresh]`: the local PBX and the program, with people to talk to. Without a display, the browser edition.
import { buildIfChanged } from '#scripts/build.ts'
import { offerBrowserEdition, runProgram, wantsFresh } from '#scripts/demo.ts'
import { findElectron } from '#scripts/program.ts'
import { joinSandbox } from '#scripts/sharedSandbox.ts'
import { ensureSystemPackages, hasDisplay } from '#scripts/systemPackages.ts'

await buildIfChanged()
const sandbox = await joinSandbox({ fresh: wantsFresh })
if (hasDisplay()) {
  const electron = findElectron()
  if (!electron && !ensureSystemPackages({ display: false })) process.exit(1)
  console.log(`Running on ${electron ? 'Electron' : 'electron-local, with the browser of this machine'}.`)
  await runProgram(sandbox, { electron })
} else await offerBrowserEdition(sandbox)
process.exit()
