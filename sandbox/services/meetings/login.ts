// Signing in to the meeting server: with a password, or by a token of the PBX that the client proves to hold.
import { z } from 'zod'
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { SealedLogin } from '#sandbox/server/sealedLogin.ts'
import { Tokens } from '#sandbox/server/tokens.ts'

const loginRequest = z.object({
  email: z.string().optional(),
  device_uid: z.string().optional(),
  webauth: z.string(),
})
const loginRecord = z.object({ email: z.string(), password: z.string(), api_token: z.string() }).partial()

/** Gives nothing where the login is refused. */
export async function findPerson(
  pbx: Pbx,
  login: SealedLogin,
  link: object,
  frame: object,
): Promise<Person | undefined> {
  const { email, device_uid, webauth } = loginRequest.parse(frame)
  const opened = await login.open(link, device_uid ?? email ?? '', webauth)
  const record = loginRecord.safeParse(opened?.record).data
  if (record?.api_token) return new Tokens(pbx, 'api').findByTimedProof(record.api_token)
  const person = pbx.company.findAccount(record?.email ?? '')
  return person && person.password === record?.password ? person : undefined
}
