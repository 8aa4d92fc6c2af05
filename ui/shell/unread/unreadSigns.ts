// Shows the unread total outside the page: in the window's title, on the favicon, and on the taskbar and the tray.
import { useIntervalFn } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'
import { Branding } from '#ui/foundation/look/branding.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useSettledCount } from '#ui/kit/marks/useSettledCount.ts'
import { createFaviconBadge } from '#ui/shell/unread/faviconBadge.ts'
import { numberOfNotifications, numberOfNotificationsNonMuted } from '#ui/shell/unread/unreadKinds.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

const BLINK_PERIOD = 1000

/**
 * Shows the count in the window's title, which blinks from a change that the user didn't see until they look at the
 * window.
 */
function useCountInTitle(total: () => number): void {
  const countTitle = () => (total() > 0 ? `(${total()}) ${Branding.APP_NAME}` : Branding.APP_NAME)
  let ticks = 0
  const tick = () =>
    (document.title = ticks++ % 2 ? t('notifications.you-have-new-notifications') : countTitle())
  const blinking = useIntervalFn(tick, BLINK_PERIOD, { immediate: false })

  function stopBlinking(): void {
    blinking.pause()
    ticks = 0
    document.title = countTitle()
  }

  // The count shows at once, since after a reload, or on a new link, the page may know all of it already.
  document.title = countTitle()
  watch(total, (count) => {
    document.title = countTitle()
    if (count === 0 || store.state.tabFocused) stopBlinking()
    else if (!blinking.isActive.value) blinking.resume()
  })
  watch(
    () => store.state.tabFocused,
    (isFocused) => isFocused && stopBlinking(),
  )
  watch(
    () => Branding.APP_NAME,
    () => (document.title = countTitle()),
  )
  onScopeDispose(() => (document.title = Branding.APP_NAME))
}

export function useUnreadSigns(): void {
  const total = useSettledCount(numberOfNotifications)
  const nonMuted = useSettledCount(numberOfNotificationsNonMuted)
  useCountInTitle(() => total.value)

  const showOnFavicon = createFaviconBadge()
  watch(total, showOnFavicon, { immediate: true })
  onScopeDispose(() => showOnFavicon(0))

  watch([total, nonMuted], (counts) => engine('notifications').updateNotificationCount(...counts), {
    immediate: true,
  })
}
