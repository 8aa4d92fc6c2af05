// A meeting goes along to every other screen in a small panel, also to the sign-in while a lost link comes back: whoever is
// in one always has its controls.
import { computed, ref, type ComputedRef } from 'vue'
import { useRouter } from 'vue-router'
import { engine, isLoaded } from '#ui/state/engines/engines.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'

const isInMeeting = () => isLoaded('meetingSession') && engine('meetingSession').isInMeeting

/**
 * Whether the panel shows. A meeting that has just begun opens its own screen, and needs the panel only if that comes
 * to nothing.
 */
export function useCompactMeeting(): ComputedRef<boolean> {
  const router = useRouter()
  const isElsewhere = ref(false)
  router.afterEach(() => {
    isElsewhere.value = isInMeeting() && router.currentRoute.value.name !== RouteNames.MEETING_LIVE
  })
  return computed(() => isElsewhere.value && isInMeeting())
}
