// `npm start [-- --fresh]`: the local PBX and the program, with people to talk to. Without a display, the browser edition.
import { buildIfChanged } from '#scripts/build.ts'
import { offerBrowserEdition, runProgram, wantsFresh } from '#scripts/demo.ts'
import { joinSandbox } from '#scripts/sharedSandbox.ts'
import { hasDisplay } from '#scripts/systemPackages.ts'

await buildIfChanged()
const sandbox = await joinSandbox({ fresh: wantsFresh })
if (hasDisplay()) await runProgram(sandbox)
else await offerBrowserEdition(sandbox)
process.exit()
