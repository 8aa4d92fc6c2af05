// A browser's tab may stay open while the server gets a new version. What the page hasn't loaded until then is gone, and
// nothing happens where it is needed: so the user is offered the new version.
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

/** Whether the server has another version than this page; false also when it can't be reached. */
async function hasNewVersion(): Promise<boolean> {
  const own = document.querySelector('script[type="module"]')?.getAttribute('src')
  const reply = await fetch('/', { cache: 'no-cache' }).catch(() => undefined)
  return !!own && !!reply?.ok && !(await reply.text()).includes(own)
}

export function offerNewVersion(): void {
  window.addEventListener('vite:preloadError', () => {
    void hasNewVersion().then(async (isOutdated) => {
      const isWanted =
        isOutdated &&
        (await useConfirmDialog().confirm({
          title: t('notifications.update-available'),
          description: t('update.update-available-tooltip'),
          confirmLabel: t('update.update-now'),
          autoFocus: false,
        }))
      if (isWanted) location.reload()
    })
  })
}
