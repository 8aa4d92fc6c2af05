// The ICE servers that help a meeting's media connections through firewalls.
import { isRecord, textOrEmpty } from '#ui/foundation/checks.ts'

/**
 * Reads an address, or a record with one or several. A server without an address would make every connection fail, so it
 * is left out.
 */
function readServers(entry: unknown): RTCIceServer[] {
  const record: Record<string, unknown> = isRecord(entry) ? entry : { url: entry }
  const { url, urls = url, username, credential } = record
  const secret = username ? { username: textOrEmpty(username), credential: textOrEmpty(credential) } : {}
  const addresses = [urls].flat().map(textOrEmpty).filter(Boolean)
  return addresses.map((address) => ({ urls: address, ...secret }))
}

/** @param lists of the data with which a meeting is joined; any may be missing, or one server without a list */
export const buildMeetingIceServers = (...lists: unknown[]): RTCIceServer[] =>
  lists.flat().flatMap(readServers)
