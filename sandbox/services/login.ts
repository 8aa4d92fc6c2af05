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
} from '#ui/foundation/signIn/authCrypto.ts'
import type {
  LoginAction,
  LoginReply,
  LoginReplyRecord,
  NonceReply,
  VerifyOtpReply,
} from '#ui/session/login.wire.ts'
import type { ProxyRequest } from '#ui/session/cvproxy.wire.ts'
import type { Client, SignIn } from '../client.ts'
import type { Pbx } from '../pbx.ts'
import { settingsOf } from './configuration.ts'
import { restLogin } from './restLogin.ts'
import type { Service } from './service.ts'
import { SignInRules, loginRecord, type LoginRecord } from './signInRules.ts'
import { Tokens } from './tokens.ts'

interface Nonce {
  randomKey: string
  initVector: string
}

const loginRequest = z
  .object({
    email: z.string(),
    token: z.string(),
    sso_token: z.string(),
  })
  .partial()
  .extend({ webauth: z.string().refine(isValidHex) })

const verifyOtpRequest = z.object({ otp_code: z.string(), remember: z.boolean() })

export function login(pbx: Pbx): Service {
  const nonces = new WeakMap<Client, Nonce>()
  /** Sign-ins that wait for the code of a second factor. */
  const pending = new WeakMap<Client, SignIn>()
  const rules = new SignInRules(pbx)

  const authenticate = (action: LoginAction) => async (request: ProxyRequest, client: Client) => {
    const { email, token, sso_token, webauth } = loginRequest.parse(request)
    const identity = sso_token ?? email ?? token
    const nonce = nonces.get(client)
    if (identity === undefined || !nonce) throw rules.wrongCredentials
    client.line.user = email?.toLowerCase() ?? rules.sessions.find(identity)?.email

    const secretKey = await deriveSecretKey(identity, nonce.randomKey)
    const cipher = new AuthCryptoService(nonce.initVector, secretKey)
    const record = readRecord(await cipher.decrypt(webauth))
    if (!record || (record.sso_token ?? record.email ?? record.token) !== identity)
      throw rules.wrongCredentials

    const person = rules.findPerson(record)
    const editions = rules.askForEdition(person, record)
    if (editions !== null) return { editions }

    const signIn: SignIn = {
      person,
      device: record.app_type === 'varnok_web' ? 'web' : 'desktop',
      token: record.token ?? rules.sessions.issue(person),
    }
    rules.sessions.renew(signIn.token)
    const tfa_required = rules.needsSecondFactor(person, record)
    const described: LoginReplyRecord = {
      ...describeSession(pbx, signIn),
      ...(tfa_required && { tfa_required }),
      // The device is still trusted, though not by its old token.
      ...(record.tfa_token && record.otp_code && { auth_token: rules.devices.issue(person) }),
    }
    const reply: LoginReply = { action, webauth: await cipher.encrypt(described) }
    // Before the sign-in, or the client would hear of it in events first.
    client.send(reply)
    if (tfa_required) pending.set(client, signIn)
    else pbx.signIn(client, signIn)
    return undefined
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
      auth: authenticate('auth'),
      tfa_auth: authenticate('tfa_auth'),
      sso_auth: authenticate('sso_auth'),

      verify_otp: (request, client) => {
        const { otp_code, remember } = verifyOtpRequest.parse(request)
        const signIn = pending.get(client)
        rules.checkCode(signIn?.person, otp_code)
        if (!signIn) return undefined
        pending.delete(client)
        const reply: VerifyOtpReply = {
          action: 'verify_otp',
          ...(remember && { auth_token: rules.devices.issue(signIn.person) }),
        }
        client.send(reply)
        pbx.signIn(client, signIn)
        return undefined
      },
    },
    requests: {
      logoff: (_, client) => {
        rules.sessions.revoke(client.signIn.token)
        client.line.close()
        return undefined
      },
    },
    web: { ...rules.identityProvider.web, ...restLogin(pbx, rules) },
  }
}

function readRecord(text: string | null): LoginRecord | undefined {
  try {
    return loginRecord.parse(JSON.parse(text ?? ''))
  } catch {
    // The error would quote the text, and a password with it.
    return undefined
  }
}

function describeSession(pbx: Pbx, { person, token }: SignIn): LoginReplyRecord {
  const { agent } = person.account
  return {
    varnok_sessionID: randomUUID(),
    token,
    api_token: new Tokens(pbx, 'api').issue(person),
    ...(agent && { omni_token: randomUUID(), agent_pin: agent.pin }),
    extension: person.extension,
    secret: person.secret,
    chat_user_id: person.userId,
    email: person.email,
    tenant_code: '',
    license: 'larkfield',
    version: settingsOf(pbx).version,
    api_version: '7.4',
    cvproxy_commit: 'sandbox',
    corvane_branding_enabled: settingsOf(pbx).brandingEnabled,
    ...settingsOf(pbx).loginNotice,
  }
}
