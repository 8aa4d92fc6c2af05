// The self-care portal, as far as a sign-in sends users there: it sets up the second factor of those who lack one.
import type { Pbx } from '../pbx.ts'
import { escape, plainPage } from '../server/plainPage.ts'
import type { Service } from './service.ts'

const CODE = '135790'

export function selfCare({ company }: Pbx): Service {
  const page = (body: string) => plainPage('Self-care', `<h1>Two-step verification</h1>${body}`)

  return {
    web: {
      '/?self-care': async (request) => {
        const lacking = company.people.filter(({ account }) => account.lacksSecondFactor)
        const asked = new URLSearchParams(await request.text()).get('email')
        const person = lacking.find(({ email }) => email === asked)
        if (person) {
          delete person.account.lacksSecondFactor
          person.account.code = CODE
          return page(`<p>It is set up. Sign in again; your code is ${CODE}.</p>`)
        }
        if (lacking.length === 0) return page('<p>Everybody who needs it has set it up.</p>')
        const buttons = lacking.map(
          ({ email, name }) => `<button name="email" value="${email}">Set it up for ${escape(name)}</button>`,
        )
        return page(`<form method="post">${buttons.join('')}</form>`)
      },
    },
  }
}
