// The encrypted login: a nonce for one sign-in, then a record sealed with the key that only its identity gives.
import { randomBytes, randomUUID } from 'node:crypto'
import { z } from 'zod'
import {
  AuthCryptoService,
  bytesToHex,
  deriveSecretKey,
  isValidHex,
  rot13,
  textToBytes,
} from '#ui/session/authCrypto.ts'
import {
  AuthErrorType,
  type LoginReply,
  type LoginReplyRecord,
  type NonceReply,
} from '#ui/session/login.wire.ts'
import type { Client } from '../client.ts'
import type { Person } from '../company/company.ts'
import type { Pbx } from '../pbx.ts'
import { Refusal, type Service } from './service.ts'

interface Nonce {
  randomKey: string
  initVector: string
}

const loginRequest = z.object({
  email: z.string().optional(),
  token: z.string().optional(),
  webauth: z.string().refine(isValidHex),
})

const loginRecord = z.object({
  app_type: z.enum(['varnok_electron', 'varnok_web']),
  email: z.string().optional(),
  password: z.string().optional(),
  token: z.string().optional(),
  edition: z.number().optional(),
  editions_only: z.literal(1).optional(),
})

export function login(pbx: Pbx): Service {
  const nonces = new WeakMap<Client, Nonce>()
  const tokens = new Map<string, Person>()

  const findPerson = ({ email, password, token }: z.infer<typeof loginRecord>): Person | undefined => {
    if (token !== undefined) return tokens.get(token)
    const person = pbx.company.findAccount(email ?? '')
    return person?.password === password ? person : undefined
  }

  return {
    openRequests: {
      get_nonce: (_, client): Omit<NonceReply, 'action'> => {
        const nonce = {
          randomKey: randomBytes(16).toString('hex'),
          initVector: randomBytes(8).toString('hex'),
        }
        nonces.set(client, nonce)
        return { nonce: bytesToHex(textToBytes(rot13(`${nonce.randomKey}:${nonce.initVector}`))) }
      },

      auth: async (request, client) => {
        const { email, token, webauth } = loginRequest.parse(request)
        const identity = email ?? token
        const nonce = nonces.get(client)
        // One answer for all that is wrong, so that nobody learns which accounts there are.
        const refusal = new Refusal(AuthErrorType.WRONG_EMAIL_OR_PASS, 'Wrong e-mail or password.')
        if (identity === undefined || !nonce) throw refusal

        client.line.user = email?.toLowerCase() ?? tokens.get(identity)?.email
        const cipher = new AuthCryptoService(
          nonce.initVector,
          await deriveSecretKey(identity, nonce.randomKey),
        )
        const record = readRecord(await cipher.decrypt(webauth))
        const person = record && findPerson(record)
        if (!person || (record.token ?? record.email) !== identity) throw refusal

        if (record.editions_only || (record.edition === undefined && person.editions.length > 1))
          return { editions: person.editions.join(',') }
        if (record.edition !== undefined && !person.editions.includes(record.edition))
          throw new Refusal(AuthErrorType.EDITION_NOT_ALLOWED, 'This edition is not allowed for the account.')

        const session = { person, token: record.token ?? randomUUID() }
        tokens.set(session.token, person)
        const reply: LoginReply = { action: 'auth', webauth: await cipher.encrypt(describeSession(session)) }
        // Before the sign-in, or the client would hear of it in events first.
        client.send(reply)
        pbx.signIn(client, { ...session, device: record.app_type === 'varnok_web' ? 'web' : 'desktop' })
        return undefined
      },
    },
    requests: {
      logoff: (_, client) => {
        tokens.delete(client.signIn.token)
        client.line.close()
        return undefined
      },
    },
  }
}

function readRecord(text: string | null): z.infer<typeof loginRecord> | undefined {
  try {
    return loginRecord.parse(JSON.parse(text ?? ''))
  } catch {
    // The error would quote the text, and a password with it.
    return undefined
  }
}

function describeSession({ person, token }: { person: Person; token: string }): LoginReplyRecord {
  return {
    varnok_sessionID: randomUUID(),
    token,
    api_token: randomUUID(),
    extension: person.extension,
    secret: person.secret,
    chat_user_id: person.userId,
    email: person.email,
    tenant_code: '',
    license: 'larkfield',
    version: '7.4.2',
    api_version: '7.4',
    cvproxy_commit: 'sandbox',
  }
}
