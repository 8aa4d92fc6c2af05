// JSON for the data columns, which hold whole records.

/** Times are 64-bit integers in the page; JSON keeps their digits as text. */
export function toJson(value: unknown): string {
  return JSON.stringify(value, (_, field: unknown) => (typeof field === 'bigint' ? String(field) : field))
}
