// Signing in to a CRM on its own page, which journeys do in both editions.
import type { Page } from 'playwright-core'
import { vi } from 'vitest'
import { press } from '#e2e/chat/steps.ts'
import { card } from '#e2e/crm/steps.ts'
import { clickToClose } from '#e2e/program.ts'

/**
 * Signs in anew from the settings' page of CRMs. The second press finds the sign-in page open, and must not spoil its
 * answer.
 */
export async function reconnectOnOwnPage(page: Page): Promise<void> {
  const tidewater = card(page, 'Tidewater')
  await press(tidewater, 'Disconnect')
  await press(tidewater, 'Connect')
  // The window is found by its address, since on the desktop the host closes the first one and opens its own.
  const windows = () => page.context().pages()
  const popup = await vi.waitUntil(() => windows().find((one) => one.url().includes('/crm/authorize')))
  await popup.waitForLoadState()
  await press(tidewater, 'Connect')
  await clickToClose(popup.getByRole('button', { name: 'Allow' }))
  await tidewater.getByText('Connected').waitFor()
}
