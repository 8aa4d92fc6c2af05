// All services of the PBX. A new one is a file here and a line in this table.
import { callHistory } from './callHistory.ts'
import { clientProxy } from './clientProxy.ts'
import { configuration } from './configuration.ts'
import { directory } from './directory.ts'
import { login } from './login.ts'
import { passwordRecovery } from './passwordRecovery.ts'
import { presence } from './presence.ts'
import type { ServiceMaker } from './service.ts'

export const services: ServiceMaker[] = [
  callHistory,
  clientProxy,
  login,
  directory,
  configuration,
  passwordRecovery,
  presence,
]
