// Forgotten passwords: takes an e-mail address and says that instructions are on their way.
import type { Pbx } from '#sandbox/pbx.ts'
import type { Service } from '#sandbox/services/service.ts'

export function passwordRecovery({ company, log }: Pbx): Service {
  return {
    web: {
      '/password-recovery/': async (request) => {
        if (request.method !== 'POST') return new Response(null, { status: 405 })
        const form = new URLSearchParams(await request.text())
        const person = company.findAccount(form.get('email') ?? '')
        if (!person) return new Response(null, { status: 404 })
        if (person.account.sharesMailbox && form.get('ext') !== person.extension)
          return new Response(null, { status: 409 })
        log(`${person.email} asked for a new password`)
        return new Response(null, { status: 200 })
      },
    },
  }
}
