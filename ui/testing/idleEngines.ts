// Engines that do nothing and hold nothing, for a test that is about something else. Those that it registers, by
// importing an area's `register.ts` or as spies, take their place.
import { registerEngine } from '#ui/state/engines/engines.ts'
import type { Engines } from '#ui/state/engines/ports.ts'

const nothing = () => Promise.resolve()

/** What is read of each; every other member is an operation. */
const held: Record<keyof Engines, object> = {
  branding: { download: () => Promise.resolve({}) },
  callHistory: { create: () => null },
  callManager: { callSessions: [], activeCallContactData: null, isExtensionAvailable: () => true },
  callPopup: {},
  chat: { isSyncing: false },
  chatDatabase: {},
  conferencing: { conferences: [] },
  contactCentre: {
    agents: [],
    isTransferring: false,
    unread: () => ({ own: 0, unassigned: 0 }),
    callerName: () => undefined,
    voiceTicket: () => undefined,
  },
  contacts: {},
  headset: {},
  integrations: { activeIntegrations: [], hasMatchedParkedCalls: false, dataModelsOf: () => [] },
  login: { getSnapshot: () => ({ value: 'idle', context: { savedAccounts: [], editionsOnlyAuth: false } }) },
  mediaManager: {},
  meetings: {},
  meetingSession: {
    isInMeeting: false,
    meetingData: null,
    selectedSource: null,
    getIsExternalJoin: () => false,
  },
  notifications: {},
  singleSignOn: {},
  sms: {},
  softphone: {},
  updates: {},
  usageReport: {},
  voicemail: { matchCallersAnew: () => Promise.resolve() },
}

for (const [name, members] of Object.entries(held))
  registerEngine(
    name as keyof Engines,
    new Proxy(members, {
      get: (_, key): unknown => Reflect.get(members, key) ?? (key in members ? null : nothing),
    }) as never,
  )
