// A duration as it is typed: the colons come by themselves.

const TIME = /^\d\d(:[0-5]\d){1,2}$/

const pairsOf = (text: string, withSeconds: boolean): string[] =>
  text
    .replaceAll(/\D/g, '')
    .slice(0, withSeconds ? 6 : 4)
    .match(/\d\d?/g) ?? []

/** A complete text that is no duration becomes empty. */
export function formatTypedTime(text: string, withSeconds: boolean): string {
  const time = pairsOf(text, withSeconds).join(':')
  return (time.length === 5 || time.length === 8) && !TIME.test(time) ? '' : time
}

export function finalizeTime(text: string, withSeconds: boolean): string {
  const [hours = '0', minutes = '0', ...seconds] = pairsOf(text, withSeconds)
  return [hours, minutes, ...seconds].map((pair) => pair.padStart(2, '0')).join(':')
}
