// Calls for help: which numbers they go to, and whether they have to say where the caller is.
import { store } from '#ui/state/store.ts'

const numbers: readonly string[] = ['112', '911', '933']

export const getEmergencyNumbers = (): readonly string[] => numbers

export function getShouldSendEmergencyLocation(number: string): boolean {
  return numbers.includes(number) && store.getters.isEmergencyLocationFeatureEnabled
}
