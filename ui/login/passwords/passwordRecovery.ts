// Asks a PBX to send instructions for a new password by e-mail.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { buildWebUrl } from '#ui/foundation/signIn/hosts.ts'

export type Recovery =
  | 'sent'
  /** Several users have the address, so the extension has to tell which one. */
  | 'needs-extension'
  | { error: () => string }

export async function requestPasswordRecovery(
  host: string,
  fields: { email: string; ext?: string },
): Promise<Recovery> {
  let response: Response
  try {
    response = await fetch(buildWebUrl(host, '/password-recovery/'), {
      method: 'POST',
      headers: {
        'Content-Type': 'application/x-www-form-urlencoded',
        ...desktopAPI?.desktopRequestHeaders,
      },
      body: new URLSearchParams(fields).toString(),
    })
  } catch {
    return { error: () => t('login.unable-to-connect-to-the-server', { host }) }
  }
  const withAdministrator = (key: MessageKey) => ({
    error: () => `${t(key)}. ${t('login.please-contact-your-administrator')}`,
  })
  switch (response.status) {
    case 200:
    // An unknown address gets the same answer, so that nobody learns here which addresses the PBX knows.
    case 404:
      return 'sent'
    case 409:
      return 'needs-extension'
    case 501:
      return withAdministrator('login.email-address-used-for-multiple-users')
    case 503:
      return withAdministrator('login.service-unavailable')
    default:
      return { error: () => response.statusText || t('login.internal-server-error') }
  }
}
