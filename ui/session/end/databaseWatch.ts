// Watches the user's database file during a session: tells the user of a full disk, and has a damaged file replaced.
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { effectScope, onScopeDispose, ref, watch } from 'vue'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { endSession } from '#ui/session/end/sessionEnd.ts'
import { currentLink } from '#ui/session/link/link.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { session } from '#ui/state/session/session.ts'
import { fileTrouble, wasDamageNoted } from '#ui/storage/damage.ts'

/** The least time between two renewals of the session: a disk that damages every file must not end one after the other. */
const RENEWAL_PAUSE = 60 * 60 * 1000
/**
 * How long after the last key the session may end. By then the text is in its draft, and a message that was sent has
 * reached the server.
 */
const TYPING_PAUSE = 3000

let lastRenewal = -Infinity
let watching = effectScope(true)

/** Watches over the file of the session that has just begun, in place of the last one's. */
export function watchDatabase(): void {
  watching.stop()
  watching = effectScope(true)
  watching.run(() => {
    const link = currentLink()
    const isDamaged = ref(wasDamageNoted(`${session.currentUserId}.db`))
    const isQuiet = ref(true)
    const { start } = useTimeoutFn(() => (isQuiet.value = true), TYPING_PAUSE, { immediate: false })
    const awaitQuiet = () => {
      isQuiet.value = false
      start()
    }
    useEventListener(window, 'keydown', awaitQuiet, { capture: true, passive: true })
    const noteDamage = () => {
      // The damage may have been found while a message was being sent, so that gets time to go out.
      if (!isDamaged.value) awaitQuiet()
      isDamaged.value = true
    }
    onScopeDispose(fileTrouble.on('damaged', noteDamage))

    let isFullTold = false
    const tellFull = () => {
      if (!isFullTold && link === currentLink()) toast.error(t('login.database-full'), { timeout: 10_000 })
      isFullTold = true
    }
    onScopeDispose(fileTrouble.on('full', tellFull))

    // The renewal waits until the user neither calls nor types, since the end of the session would cut that off.
    watch(
      () => isDamaged.value && isQuiet.value && engine('callManager').callSessions.length === 0,
      (isDue) => isDue && link === currentLink() && renewSession(),
      { immediate: true },
    )
  })
}

/**
 * Ends the session, so that the user is signed in again as after a lost link. Opening the database then replaces the
 * damaged file.
 */
function renewSession(): void {
  watching.stop()
  if (Date.now() - lastRenewal < RENEWAL_PAUSE) {
    toast.error(t('login.database-does-not-open'), { timeout: 10_000 })
    return
  }
  lastRenewal = Date.now()
  logger.database.warn('The database file is damaged: the session begins anew')
  endSession()
}
