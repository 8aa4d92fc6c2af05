// What can stand beside a meeting's pictures. A panel's content is loaded when it first opens.
import { defineAsyncComponent, type Component } from 'vue'
import { t } from '#ui/foundation/internationalisation.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import type { MeetingPanel } from '#ui/meetings/engine/session/ongoingStore.ts'

interface Panel {
  title: () => string
  content?: Component
}

export const panels: Record<MeetingPanel, Panel> = {
  chat: {
    title: () => t('meeting.meeting-chat'),
    content: defineAsyncComponent(() => import('#ui/meetings/panels/MeetingChat.vue')),
  },
  participants: {
    title: () => `${t('meeting.participants')} (${useParticipantsStore().present.length})`,
    content: defineAsyncComponent(() => import('#ui/meetings/panels/Participants.vue')),
  },
  statistics: {
    title: () => t('meeting.statistics'),
    content: defineAsyncComponent(() => import('#ui/meetings/panels/Statistics.vue')),
  },
}
