// The end of a tab that was opened only for a number, which another tab has taken.
import { Branding } from '#ui/foundation/look/branding.ts'
import { t } from '#ui/foundation/internationalisation.ts'

/** A browser lets only some tabs close themselves; the others say where the number went. */
export function handleNewTabAfterForward(): void {
  window.close()
  setTimeout(showNotice, 100)
}

function showNotice(): void {
  const appName = Branding.APP_NAME
  const text = (tag: string, textContent: string) =>
    Object.assign(document.createElement(tag), { textContent })
  const heading = text('h1', t('click-to-dial-page.number-forwarded', { appName }))
  heading.style.font = 'var(--text-title)'
  const notice = document.createElement('main')
  notice.style.cssText =
    'display: grid; place-content: center; gap: var(--space-2); height: 100%; text-align: center'
  notice.append(heading, text('p', t('click-to-dial-page.close-tab')))
  document.title = `${appName} - ${t('click-to-dial-page.title')}`
  // The whole element, or the program would go on drawing into it.
  document.querySelector('#app')?.replaceWith(notice)
}
