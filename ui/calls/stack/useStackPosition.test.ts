// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { useStackPosition } from '#ui/calls/stack/useStackPosition.ts'
import { usePanelPlace } from '#ui/meetings/pictureInPicture/usePanelPlace.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'

test("a call that comes in covers none of the controls in a meeting's small panel", () => {
  registerEngine('meetingSession', { isInMeeting: true } as never)
  Object.assign(window, { innerWidth: 1280, innerHeight: 800 })
  effectScope().run(() => {
    const { top, maxHeight } = useStackPosition(() => 1).stackStyle.value
    const panel = usePanelPlace().style.value
    const cardHeight = 114
    expect(parseFloat(top) + cardHeight).toBeLessThan(parseFloat(panel.top))
    expect(parseFloat(maxHeight)).toBeGreaterThan(cardHeight)
  })
})
