// How often every WebSocket of the program carries something. Proxies close those that are silent: many after a minute, some
// after half of it.
export const SIGN_OF_LIFE_MS = 20_000
