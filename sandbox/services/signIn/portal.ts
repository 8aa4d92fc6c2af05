// The self-care portal: a sign-in form that the desktop program fills in, a page behind that, and one that sets up the
// second factor of those who lack it.
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { escape, plainPage } from '#sandbox/server/plainPage.ts'
import { Tokens } from '#sandbox/server/tokens.ts'
import type { Service } from '#sandbox/services/service.ts'

const CODE = '135790'

const page = (title: string, body: string) => plainPage('Self-care', `<h1>${title}</h1>${body}`)

const form = (note = '') =>
  page(
    'Self-care',
    `${note}
    <form method="post" action="/?portal">
      <label>E-mail <input name="username"></label>
      <label>Password <input name="password" type="password"></label>
      <button name="sm_int_login">Sign in</button>
    </form>`,
  )

const cookie = (request: Request, name: string) =>
  new RegExp(`(?:^|; )${name}=([^;]*)`).exec(request.headers.get('Cookie') ?? '')?.[1] ?? ''

export function portal(pbx: Pbx): Service {
  const { people } = pbx.company
  const apiTokens = new Tokens(pbx, 'api')

  /**
   * Whether a request proves who sends it. Somebody who has signed on elsewhere has no password, and proves that they
   * hold their token.
   */
  function isProven(person: Person, password: string | null, request: Request): boolean {
    if (person.account.code && !cookie(request, 'VARNOK_SESSION_DATA')) return false
    if (password) return password === person.password
    return apiTokens.findByTimedProof(cookie(request, 'VARNOK_API_TOKEN')) === person
  }

  return {
    web: {
      '/?e=logout': () => form(),
      '/?portal': async (request) => {
        const fields = new URLSearchParams(await request.text())
        const person = pbx.company.findAccount(fields.get('username') ?? '')
        if (!person || !isProven(person, fields.get('password'), request))
          return form('<p>That was not right.</p>')
        return page(
          escape(person.name),
          `<p>Extension ${person.extension}</p>
          <p><a href="/?forwarding" target="_blank">Call forwarding</a></p>
          <p><a href="https://docs.pelmosystems.example/self-care" target="_blank">Manual</a></p>`,
        )
      },
      '/?forwarding': () => page('Call forwarding', '<p>No calls are forwarded.</p>'),
      '/?self-care': async (request) => {
        const lacking = people.filter(({ account }) => account.lacksSecondFactor)
        const asked = new URLSearchParams(await request.text()).get('email')
        const person = lacking.find(({ email }) => email === asked)
        if (person) {
          delete person.account.lacksSecondFactor
          person.account.code = CODE
          return page('Two-step verification', `<p>It is set up. Sign in again; your code is ${CODE}.</p>`)
        }
        const buttons = lacking.map(
          ({ email, name }) => `<button name="email" value="${email}">Set it up for ${escape(name)}</button>`,
        )
        return page(
          'Two-step verification',
          buttons.length > 0
            ? `<form method="post">${buttons.join('')}</form>`
            : '<p>Everybody who needs it has set it up.</p>',
        )
      },
    },
  }
}
