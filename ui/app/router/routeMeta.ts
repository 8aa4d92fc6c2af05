// The marks that routes carry for the guard and the views. A nested route has those of the routes around it, too.
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { store } from '#ui/state/store.ts'

/** What an account must have for a route. */
export const FeatureFlag = {
  CreateGroupChat: 'CreateGroupChat',
  EmergencyLocation: 'EmergencyLocation',
  ContactCenterEdition: 'ContactCenterEdition',
  SupervisorEdition: 'SupervisorEdition',
} as const
export type FeatureFlag = (typeof FeatureFlag)[keyof typeof FeatureFlag]

declare module 'vue-router' {
  interface RouteMeta {
    /** A signed-in user is needed. */
    requiresAuth?: true
    /** Only for users who are not signed in. */
    guestOnly?: true
    /** All of them must hold. */
    features?: readonly FeatureFlag[]
    featureDisabledRedirect?: (typeof RouteNames)[keyof typeof RouteNames]
    /** The frame around the preferences doesn't say that changes are saved by themselves. */
    hideAutoSaveInfo?: true
  }
}

const featureStates: Record<FeatureFlag, () => boolean> = {
  CreateGroupChat: () => store.getters.isCreateGroupFeatureEnabled,
  EmergencyLocation: () => store.getters.isEmergencyLocationFeatureEnabled,
  ContactCenterEdition: () => store.getters.isContactCenterEdition,
  SupervisorEdition: () => store.getters.isSupervisorEdition,
}

export function getFeatureState(flags: readonly FeatureFlag[]): boolean {
  return flags.every((flag) => featureStates[flag]())
}
