// Lets pages `fetch` from the program's own schemes. Chromium refuses a scheme that it doesn't know before anybody could
// redirect it, so the page's `fetch` gets the address where the program really answers.
import { otherSchemes, toLocal } from '#electron-local/schemes.ts'

/**
 * Runs as text in the page's world. `places` maps a scheme to the address that serves it, with HOST for the host's
 * name.
 */
function teachFetch(places: Record<string, string>): void {
  const fetchOriginal = window.fetch.bind(window)
  const lead = (address: string) =>
    address.replace(/^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)/i, (start, scheme: string, host: string) =>
      (places[scheme.toLowerCase()] ?? start).replace('HOST', host),
    )
  window.fetch = (input, init) => {
    const address = input instanceof Request ? input.url : String(input)
    const place = lead(address)
    if (place === address) return fetchOriginal(input, init)
    return fetchOriginal(input instanceof Request ? new Request(place, input) : place, init)
  }
}

export function fetchScript(): string {
  const places = Object.fromEntries(otherSchemes().map((scheme) => [scheme, toLocal(`${scheme}://HOST`)]))
  return `(${String(teachFetch)})(${JSON.stringify(places)})`
}
