// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { useStackPosition } from '#ui/calls/stack/useStackPosition.ts'
import { usePanelPlace } from '#ui/meetings/pictureInPicture/usePanelPlace.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { bindRouter } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'

test.each([
  [RouteNames.HOME_VOICE, 800],
  [RouteNames.GROUP_CHAT_DETAIL, 550],
])(
  "on %s, %d high, a call that comes in covers no control of a meeting's small panel",
  (name, innerHeight) => {
    registerEngine('meetingSession', { isInMeeting: true } as never)
    bindRouter({ currentRoute: { value: { name } } } as never)
    Object.assign(window, { innerWidth: 1280, innerHeight })
    effectScope().run(() => {
      const { top, maxHeight } = useStackPosition(() => 1).stackStyle.value
      const panel = usePanelPlace().style.value
      const cardHeight = 114
      const [stackTop, panelTop] = [parseFloat(top), parseFloat(panel.top)]
      const isApart = stackTop + cardHeight < panelTop || panelTop + parseFloat(panel.height) < stackTop
      expect(isApart).toBe(true)
      expect(parseFloat(maxHeight)).toBeGreaterThan(cardHeight)
    })
  },
)
