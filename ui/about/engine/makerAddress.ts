// Where a request for one of the maker's servers goes.
import { isDesktop } from '#ui/foundation/desktop.ts'

/**
 * A browser edition that this machine serves is a demo or a test. Nobody can lead a browser's names elsewhere as the
 * host does its own, so there the sandbox that served the page answers for the maker too.
 */
export function makerAddress(address: string): string {
  const isLocal = !isDesktop && location.hostname.endsWith('.localhost')
  return isLocal ? location.origin + new URL(address).pathname : address
}
