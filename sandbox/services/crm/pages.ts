// What the CRMs show without a token: their logos, their page for signing in, and a record's own page.
import { CRM_PATH, ICONS_PATH } from '#ui/crm/crm.wire.ts'
import { escape, plainPage } from '#sandbox/server/plainPage.ts'
import type { WebHandler } from '#sandbox/server/web.ts'
import type { Crm } from './demoCrms.ts'

export const SIGN_IN_PATH = `${CRM_PATH}/authorize`
export const RECORD_PATH = `${CRM_PATH}/record`

/** The sign-ins that were begun, with the CRM and the extension, by the `state` in the page's address. */
export type SignIns = Map<string, { crm: Crm; extension: string }>

/** The CRM's logo. It is an SVG by its stated type, whatever its address ends in. */
const logo = ({ name, colour }: Crm) =>
  new Response(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32"><rect width="32" height="32" rx="8" fill="${colour}"/>
<text x="16" y="23" fill="#fff" font-family="sans-serif" font-size="19" font-weight="700" text-anchor="middle">${name.charAt(0)}</text></svg>`,
    { headers: { 'Content-Type': 'image/svg+xml' } },
  )

const signInPage = ({ name }: Crm, state: string) =>
  plainPage(
    name,
    `<h1>${name}</h1><p>Let your phone system read and change your records?</p><button>Allow</button>
<script>
  document.querySelector('button').onclick = async () => {
    const { ok } = await fetch('', { method: 'POST' })
    new BroadcastChannel('${state}').postMessage({ authorized: ok })
    window.close()
  }
</script>`,
  )

export function crmPages(crms: Crm[], signIns: SignIns): Record<string, WebHandler> {
  return {
    ...Object.fromEntries(crms.map((crm) => [`${CRM_PATH}${ICONS_PATH}/${crm.id}.webp`, () => logo(crm)])),
    [SIGN_IN_PATH]: ({ url, method }) => {
      const state = new URL(url).searchParams.get('state') ?? ''
      const signIn = signIns.get(state)
      if (!signIn) return new Response('This sign-in has expired.', { status: 400 })
      const { crm, extension } = signIn
      if (method === 'GET') return signInPage(crm, state)
      signIns.delete(state)
      crm.users.add(extension)
      return new Response(null, { status: 204 })
    },
    [RECORD_PATH]: ({ url }) => {
      const title = escape(new URL(url).searchParams.get('title') ?? '')
      return plainPage(
        title,
        `<h1>${title}</h1><p>A real CRM would show its own page of this record here.</p>`,
      )
    },
  }
}
