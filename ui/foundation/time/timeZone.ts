// The computer's time zone, which changes under the open program when its user travels. No page is told.
import { ref } from 'vue'

const READ_EVERY_MS = 60_000

/** A computer that doesn't know its time zone gives a name that no format takes. */
function read(): string | undefined {
  const { timeZone: name } = new Intl.DateTimeFormat().resolvedOptions()
  return name === 'Etc/Unknown' ? undefined : name
}

/** Every date format is told this zone. By itself it would keep the one in which it was made. */
export const timeZone = ref(read())

const readAnew = () => (timeZone.value = read())
addEventListener('focus', readAnew)
addEventListener('visibilitychange', readAnew)
// After a sleep the page may show and have the focus as before.
setInterval(readAnew, READ_EVERY_MS)

/** In English, as meetings name all time zones. */
export const timeZoneName = (at: Date): string =>
  new Intl.DateTimeFormat('en', { timeZoneName: 'long', timeZone: timeZone.value })
    .formatToParts(at)
    .find(({ type }) => type === 'timeZoneName')?.value ?? ''
