// @vitest-environment happy-dom
import '#ui/testing/desktopPage.ts'
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { usePanelPlace } from '#ui/meetings/pictureInPicture/usePanelPlace.ts'
import { bindRouter } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { mount } from '#ui/testing/mount.ts'
import { useUpdateServiceStore } from '#ui/updates/engine/updateService.ts'

function resize(width: number, height: number): Promise<void> {
  Object.assign(window, { innerWidth: width, innerHeight: height })
  window.dispatchEvent(new Event('resize'))
  return nextTick()
}

const currentRoute = ref<{ name: string }>({ name: RouteNames.HOME_VOICE })
bindRouter({ currentRoute } as never)
const open = (name: string) => (currentRoute.value = { name })

test('the panel covers neither navigation, top bar nor banner, and comes back when the window grows', async () => {
  await resize(1280, 800)
  let place: ReturnType<typeof usePanelPlace> | undefined
  const { root } = mount({
    setup() {
      const { style, startDrag } = (place = usePanelPlace())
      return () => h('div', { style: style.value, onPointerdown: startDrag })
    },
  })
  const corner = () => [place?.style.value.left, place?.style.value.top]
  const drag = (type: string, clientX: number, clientY: number) =>
    (type === 'pointerdown' ? root.firstElementChild : document)?.dispatchEvent(
      new PointerEvent(type, { clientX, clientY, bubbles: true }),
    )
  expect(corner()).toEqual(['940px', '570px'])
  // In a chat the panel is higher, above the newest messages and the field for the next one.
  open(RouteNames.GROUP_CHAT_DETAIL)
  expect(corner()).toEqual(['940px', '148px'])
  await resize(854, 500)
  expect(corner()).toEqual(['534px', '120px'])
  await resize(1280, 800)
  open(RouteNames.HOME_VOICE)

  drag('pointerdown', 950, 580)
  drag('pointermove', 710, 310)
  drag('pointerup', 710, 310)
  drag('pointermove', 0, 0)
  open(RouteNames.GROUP_CHAT_DETAIL)
  expect(corner()).toEqual(['700px', '300px'])
  await resize(360, 200)
  expect(place?.style.value).toMatchObject({ left: '64px', top: '48px', width: '296px' })
  await resize(1280, 800)
  expect(corner()).toEqual(['700px', '300px'])

  drag('pointerdown', 700, 300)
  drag('pointermove', 0, 0)
  expect(corner()).toEqual(['64px', '48px'])
  useUpdateServiceStore().qelmUpdateAvailable = true
  expect(corner()).toEqual(['64px', '88px'])
})
