// Requests what screens show of the PBX. The routing takes the replies.
import { engine } from '#ui/state/engines/engines.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { CCActionTypes } from '#ui/session/contactCentre.wire.ts'
import type { CombinedRequest } from '#ui/session/cvproxy.wire.ts'
import { send } from '#ui/session/link/link.ts'
import { perLink } from '#ui/session/link/perLink.ts'

export const INIT_ACTION_ID = 'varnok_web_init'

/** Requests whose answers no screen needs at the start of a session. */
const LATER_ACTIONS = ['cmd_ivrs', 'cmd_get_ring_groups', 'cmd_sys_features', 'cmd_get_enhanced_services']

const data = perLink(() => ({
  /** The names of the requests that were answered, be it with a refusal. */
  answered: new Set<string>(),
  /** The directory has been asked for and hasn't come yet. */
  isLoading: false,
  /** The PBX's data have changed while the directory was on its way. */
  isOutdated: false,
}))

/** The first requests of a session. */
export function sendInitRequest(): void {
  load('init', INIT_ACTION_ID, [
    'extensions',
    'cmd_departments',
    'cmd_departments_v2',
    'cmd_meetme_list',
    'cmd_corvane_config',
    'queues',
    'cmd_get_addresses',
    ...getContactCenterActions(),
  ])
  ask('multiple_requests', 'varnok_web_rest', [...LATER_ACTIONS, ...getAgentActions()])
}

/** Asks for everything that may have changed. */
export function reload(): void {
  load('multiple_requests', 'varnok_web_reload', [
    'extensions',
    'cmd_departments',
    'cmd_departments_v2',
    'cmd_meetme_list',
    'queues',
    'cmd_get_addresses',
    ...LATER_ACTIONS,
    'cmd_corvane_config',
    ...getContactCenterActions(),
    ...getAgentActions(),
  ])
}

/** What begins as soon as all the answers that it needs have come. No proxy promises to say which answer is the last. */
const beginnings: { needs: readonly string[]; begin: () => unknown }[] = [
  // The chat must know whether the PBX has one, and who the people in it are. An administrator may also switch it on
  // later.
  { needs: ['extensions', 'cmd_corvane_config'], begin: () => engine('chat').syncSessions() },
  { needs: ['extensions', 'presence'], begin: () => dispatch('addMissingPresence') },
]

/** Called for each answer, once the page has taken it. */
export function noteAnswer(action: string): void {
  const { answered } = data()
  answered.add(action)
  for (const { needs, begin } of beginnings)
    if (needs.includes(action) && needs.every((name) => answered.has(name))) void begin()
  if (action === 'extensions') finishReload()
}

/**
 * Loads the PBX's data anew when it says that they have changed. While an administrator works on them, it says so again
 * and again, so only one request is under way at a time.
 */
export function takeChange(): void {
  const state = data()
  if (state.isLoading) state.isOutdated = true
  else reload()
}

/**
 * Called when the directory has come, or won't come. From here on a change is asked for at once, even if other answers
 * to the same request are still to come.
 */
export function finishReload(): void {
  const state = data()
  state.isLoading = false
  if (state.isOutdated) reload()
}

function getContactCenterActions(): string[] {
  if (!store.getters.isContactCenterEdition) return []
  return [CCActionTypes.AGENT_PAUSE_REASON_CODES, CCActionTypes.DIALER_CONFIG]
}

const getAgentActions = (): string[] => (store.getters.isContactCenterEdition ? [CCActionTypes.AGENTS] : [])

function load(action: CombinedRequest['action'], actionid: string, names: string[]): void {
  Object.assign(data(), { isLoading: true, isOutdated: false })
  ask(action, actionid, names)
}

function ask(action: CombinedRequest['action'], actionid: string, names: string[]): void {
  const actions = names.map((name) => ({ action: name }))
  const request: CombinedRequest = { action, actionid, actions }
  send(request)
}
