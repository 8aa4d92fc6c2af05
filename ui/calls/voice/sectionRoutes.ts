// Which section of the voice screen a route belongs to, and where each section was left in this window.
import { computed, watch } from 'vue'
import { useRoute } from 'vue-router'
import { exitCallView } from '#ui/calls/voice/callView.ts'
import { openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { VoiceTabSection as Section } from '#ui/state/values.ts'

const ROUTE_TO_SECTION = {
  [RouteNames.VOICE_CALL_HISTORY]: Section.CALL_HISTORY,
  [RouteNames.VOICE_CALL_HISTORY_ALL]: Section.CALL_HISTORY,
  [RouteNames.VOICE_CALL_HISTORY_MISSED]: Section.CALL_HISTORY,
  [RouteNames.VOICE_CALL_HISTORY_DIALED]: Section.CALL_HISTORY,
  [RouteNames.VOICE_VOICEMAILS]: Section.VOICEMAILS,
  [RouteNames.VOICE_VOICEMAILS_NEW]: Section.VOICEMAILS,
  [RouteNames.VOICE_VOICEMAILS_OLD]: Section.VOICEMAILS,
  [RouteNames.VOICE_PARKED_CALLS]: Section.PARKED_CALLS,
  [RouteNames.VOICE_PARKED_CALLS_ALL]: Section.PARKED_CALLS,
  [RouteNames.VOICE_PARKED_CALLS_MY]: Section.PARKED_CALLS,
  [RouteNames.VOICE_CONFERENCES]: Section.CONFERENCES,
} as const
type VoiceRoute = keyof typeof ROUTE_TO_SECTION

const SECTION_DEFAULT_ROUTE: Record<Section, VoiceRoute> = {
  [Section.CALL_HISTORY]: RouteNames.VOICE_CALL_HISTORY,
  [Section.VOICEMAILS]: RouteNames.VOICE_VOICEMAILS,
  [Section.PARKED_CALLS]: RouteNames.VOICE_PARKED_CALLS,
  [Section.CONFERENCES]: RouteNames.VOICE_CONFERENCES,
}

const isVoiceRoute = (name: unknown): name is VoiceRoute =>
  typeof name === 'string' && Object.hasOwn(ROUTE_TO_SECTION, name)

const keyOf = (section: Section) => `voiceSubRoute:${section}`

function openSection(section: Section): Promise<void> {
  // The section's route may be the current one, and then no navigation ends the call view.
  exitCallView(section)
  const last = sessionStorage.getItem(keyOf(section))
  return openRoute({ name: isVoiceRoute(last) ? last : SECTION_DEFAULT_ROUTE[section] })
}

export function useSectionRoutes() {
  const route = useRoute()
  watch(
    () => route.name,
    (name) => {
      if (!isVoiceRoute(name)) return
      const section = ROUTE_TO_SECTION[name]
      sessionStorage.setItem('lastVoiceTab', section)
      sessionStorage.setItem('lastVoiceRoute', name)
      sessionStorage.setItem(keyOf(section), name)
      exitCallView(section)
    },
    { immediate: true },
  )
  const section = computed(() => (isVoiceRoute(route.name) ? ROUTE_TO_SECTION[route.name] : undefined))
  return { section, openSection }
}
