// Sorts texts into buckets, the same text always into the same one.

export function stringToHash(text: string, buckets: number): number {
  let value = 7
  for (let at = 0; at < text.length; at++) value = (value * 31 + text.charCodeAt(at)) % 2 ** 31
  return value % buckets
}
