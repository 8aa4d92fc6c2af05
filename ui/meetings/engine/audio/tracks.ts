// What is said in the meeting: by the user, silent while muted, and by all others together.
import { shallowReactive } from 'vue'

export const meetingTracks = shallowReactive({
  own: undefined as MediaStreamTrack | undefined,
  others: undefined as MediaStreamTrack | undefined,
})
