// The self-care portal, as the desktop program opens it: a sign-in form that it fills in, and a page behind that.
import type { Person } from '../company/company.ts'
import type { Pbx } from '../pbx.ts'
import { escape, plainPage } from '../server/plainPage.ts'
import type { Service } from './service.ts'
import { Tokens } from './tokens.ts'

const form = (note = '') =>
  plainPage(
    'Self-care',
    `<h1>Self-care</h1>${note}
    <form method="post" action="/?portal">
      <label>E-mail <input name="username"></label>
      <label>Password <input name="password" type="password"></label>
      <button name="sm_int_login">Sign in</button>
    </form>`,
  )

const cookie = (request: Request, name: string) =>
  new RegExp(`(?:^|; )${name}=([^;]*)`).exec(request.headers.get('Cookie') ?? '')?.[1] ?? ''

export function portal(pbx: Pbx): Service {
  const apiTokens = new Tokens(pbx, 'api')

  /** Who has signed on elsewhere has no password, and proves that they hold their token. */
  function isProven(person: Person, password: string | null, request: Request): boolean {
    if (person.account.code && !cookie(request, 'VARNOK_SESSION_DATA')) return false
    if (password) return password === person.password
    const proof = Buffer.from(cookie(request, 'VARNOK_API_TOKEN'), 'base64').toString()
    const [, timestamp, digest = ''] = proof.split('.')
    return apiTokens.findByProof(digest, Number(timestamp)) === person
  }

  return {
    web: {
      '/?e=logout': () => form(),
      '/?portal': async (request) => {
        const fields = new URLSearchParams(await request.text())
        const person = pbx.company.findAccount(fields.get('username') ?? '')
        if (!person || !isProven(person, fields.get('password'), request))
          return form('<p>That was not right.</p>')
        return plainPage(
          'Self-care',
          `<h1>${escape(person.name)}</h1><p>Extension ${person.extension}</p>
          <p><a href="/?forwarding" target="_blank">Call forwarding</a></p>
          <p><a href="https://docs.pelmosystems.example/self-care" target="_blank">Manual</a></p>`,
        )
      },
      '/?forwarding': () => plainPage('Self-care', '<h1>Call forwarding</h1><p>No calls are forwarded.</p>'),
    },
  }
}
