// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/meetings/engine/register.ts'
import { expect, test } from 'vitest'
import { createApp, nextTick, type ComponentPublicInstance } from 'vue'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import GridLayout from '#ui/meetings/live/GridLayout.vue'

test('what one of 200 does with the microphone draws only what shows this person', async () => {
  useOngoingMeetingStore().$patch({ meetingData: { uuid: 'person-0', features: [] } })
  const participants = useParticipantsStore()
  for (let index = 0; index < 200; index++)
    participants.addOrUpdateParticipant({
      uuid: `person-${index}`,
      displayName: `Person ${index}`,
      audioStatus: { audio: true, mute: true, talking: false },
      presence: { audio: true },
    })

  const drawn: string[] = []
  const app = createApp(GridLayout)
  app.mixin({
    updated(this: ComponentPublicInstance) {
      const tile = (this.$el as Element).parentElement?.closest('.participant-tile')
      drawn.push(tile?.textContent.trim() ?? 'everybody')
    },
  })
  app.mount(document.createElement('div'))
  await nextTick()
  drawn.length = 0

  participants.setParticipantAudioStatus('person-7', { audio: true, mute: false, talking: false })
  await nextTick()
  expect(new Set(drawn)).toEqual(new Set(['Person 7']))
  drawn.length = 0
  participants.setParticipantAudioStatus('person-150', { audio: true, mute: false, talking: false })
  await nextTick()
  expect(drawn).toEqual([])
  app.unmount()
})
