// A meeting goes along to every other screen in a small panel: whoever is in one always has its controls.
import { watch } from 'vue'
import { useRoute } from 'vue-router'
import { engine } from '#ui/state/engines/engines.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { commit } from '#ui/state/store.ts'

export function useCompactMeeting(): void {
  const route = useRoute()
  watch(
    () => route.name,
    (name) =>
      commit('meeting/SET_FIELDS', {
        pictureInPictureActive: engine('meetingSession').isInMeeting && name !== RouteNames.MEETING_LIVE,
      }),
    { immediate: true },
  )
}
