// What the program does by itself while the login machine rests: it signs in again when the sign-in view opens, after a
// failure that may pass, and when there is a network again.
import { assign, fromPromise, sendParent, setup } from 'xstate'
import { logger } from '#ui/foundation/logger.ts'
import { findBusyTab } from '#ui/foundation/system/otherTabs.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'
import type { LoginContext, LoginEvent } from '#ui/login/engine/loginEvents.ts'
import { MAX_ATTEMPTS, nextAttempt, type NextAttempt } from '#ui/login/engine/reconnectBackoff.ts'
import { authToken, canSignInAgain, keptCredentials, ssoToken } from '#ui/login/engine/storedIdentity.ts'
import { networkMonitor } from '#ui/session/link/networkMonitor.ts'
import { store } from '#ui/state/store.ts'

/** Without a known brand nobody can sign in, so the PBX is asked until it tells. */
const BRAND_RETRY_DELAY = 5000

type Known = Pick<LoginContext, 'plan' | 'attempts' | 'byToken' | 'lastSession' | 'shortSessions'>

interface Context extends Known {
  /** The attempt that is due or waited for. */
  next: NextAttempt | null
}

/**
 * The event for a new sign-in: with a token, or with the credentials of the lost session once the token has expired.
 */
function signInAgain({ attempts, lastSession }: Known): LoginEvent {
  const credentials = (authToken() ?? ssoToken()) ? null : keptCredentials({ lastSession })
  return credentials ? submit(credentials, attempts) : { type: 'LOGIN.AUTH_TOKEN', attempts }
}

/** The event for the same login that has just failed. */
function repeat({ attempts, byToken }: Known): LoginEvent {
  if (byToken) return { type: 'LOGIN.AUTH_TOKEN', attempts }
  const email = store.getters['socket/getDecodedUserEmail']
  const password = store.getters['socket/getDecodedUserPassword']
  return submit({ email, password }, attempts)
}

/** The event for a login with a password. Its edition and agent data are those of the selected account. */
function submit(credentials: { email: string; password: string }, attempts: number | null): LoginEvent {
  const agent = { edition: null, agentNumber: '', agentPin: '' }
  return { type: 'LOGIN.SUBMIT', ...credentials, remember: false, ...agent, attempts }
}

export const automaticSignInMachine = setup({
  types: {
    context: {} as Context,
    input: {} as Known,
    events: {} as { type: 'NETWORK.ONLINE' | 'FORM.CHANGED' },
  },
  actors: {
    /** Tells whether the page may sign in by what it has. */
    welcome: fromPromise(async ({ signal }) => (await import('#ui/login/engine/steps.ts')).welcome(signal)),
    findBusyTab: fromPromise(findBusyTab),
  },
  delays: { PAUSE: ({ context }) => context.next?.delayMs ?? 0, BRAND_RETRY_DELAY },
  actions: {
    log: ({ context }, [line, level = 'info']: [line: string, level?: 'debug' | 'info' | 'warn']) =>
      logger.cvproxy[level](`[CONN] ${line}`, { ...context.next, maxAttempts: MAX_ATTEMPTS }),
  },
}).createMachine({
  id: 'automaticSignIn',
  context: ({ input: { plan, attempts, byToken, lastSession, shortSessions } }) => ({
    plan,
    attempts,
    byToken,
    lastSession,
    shortSessions,
    next: null,
  }),
  initial: 'choosing',
  on: {
    // Whoever is at work in the form doesn't want it to go away.
    'FORM.CHANGED': { target: '.resting', actions: assign({ lastSession: null }) },
    'NETWORK.ONLINE': {
      target: '.scheduling',
      actions: [
        { type: 'log', params: ['Network online, starting reconnect sequence'] },
        assign({ plan: 'retry', attempts: 0, shortSessions: 0 }),
      ],
    },
  },
  states: {
    choosing: {
      always: [
        { guard: ({ context }) => context.plan === 'open', target: 'opening' },
        { guard: ({ context }) => context.plan === 'askBrand', target: 'awaitingBrand' },
        { guard: ({ context }) => context.plan === 'rest', target: 'resting' },
        { target: 'scheduling' },
      ],
    },
    resting: {},
    opening: {
      invoke: {
        src: 'welcome',
        onDone: [
          { guard: ({ event }) => !event.output, target: 'resting' },
          { guard: ({ context }) => context.shortSessions > 0, target: 'scheduling' },
          { target: 'lookingForCall' },
        ],
        onError: 'scheduling',
      },
      on: {
        'FORM.CHANGED': { actions: assign({ lastSession: null }) },
        'NETWORK.ONLINE': { actions: assign({ shortSessions: 0 }) },
      },
    },
    scheduling: {
      entry: assign({
        next: ({ context: { attempts, plan, shortSessions } }) =>
          nextAttempt(attempts ?? 0, plan !== 'retryUnanswered', shortSessions),
      }),
      always: [
        {
          guard: ({ context }) => context.next === null,
          target: 'resting',
          actions: { type: 'log', params: ['Reconnect budget exhausted', 'warn'] },
        },
        { target: 'pausing', actions: { type: 'log', params: ['Scheduling reconnect'] } },
      ],
    },
    pausing: {
      after: {
        PAUSE: [
          {
            guard: ({ context }) => !canSignInAgain(context),
            target: 'resting',
            actions: {
              type: 'log',
              params: ['Reconnect attempt skipped, no stored credentials', 'debug'],
            },
          },
          {
            guard: () => !networkMonitor.isOnline,
            target: 'awaitingNetwork',
            actions: { type: 'log', params: ['Reconnect attempt skipped, network offline', 'debug'] },
          },
          {
            target: 'lookingForCall',
            actions: [
              { type: 'log', params: ['Reconnect attempt firing'] },
              assign({ attempts: ({ context }) => context.next?.attempt ?? 0 }),
            ],
          },
        ],
      },
    },
    /**
     * Waits for a network without showing the form, which would take the rest of the user's sentence for a password.
     */
    awaitingNetwork: {},
    awaitingBrand: {
      after: { BRAND_RETRY_DELAY: { actions: sendParent(({ context }) => repeat(context)) } },
      on: { 'NETWORK.ONLINE': {} },
    },
    /** The browser's other tabs share the session, and whichever signs in last has it, and ends the calls of the others. */
    lookingForCall: {
      invoke: {
        src: 'findBusyTab',
        onDone: [
          {
            guard: ({ event }) => event.output !== undefined,
            target: 'resting',
            actions: sendParent(({ event }) => ({
              type: 'ERROR',
              message: phrase(`login.in-${event.output ?? 'call'}-elsewhere`),
            })),
          },
          { target: 'signingIn' },
        ],
        onError: 'signingIn',
      },
    },
    /** Has the login machine sign in. That leaves its rest, and ends this machine. */
    signingIn: { entry: sendParent(({ context }) => signInAgain(context)) },
  },
})
