// People's photos: each is fetched once, when it first comes into view, however many avatars show it.
import { computed, shallowReactive, shallowRef, watch, type Ref } from 'vue'
import { logger } from '#ui/foundation/logger.ts'
import { objectAddressOf } from '#ui/foundation/pictures/objectAddress.ts'

interface Photo {
  /** The object address; empty while the photo loads, and after a failure. */
  src: string
  /** How many avatars want it. */
  users: number
  state: 'unseen' | 'asked' | 'failed'
}

/** Photos that no avatar shows stay for the way back of a scrolling list: this many, the latest ones. */
const MAX_SPARE = 300

const photos = new Map<string, Photo>()
const spare = new Set<string>()
const waiting = new WeakMap<Element, () => void>()
let observer: IntersectionObserver | undefined

function take(address: string): Photo {
  const photo = photos.get(address) ?? shallowReactive<Photo>({ src: '', users: 0, state: 'unseen' })
  photos.set(address, photo)
  spare.delete(address)
  photo.users++
  return photo
}

function release(address: string, photo: Photo): void {
  if (--photo.users > 0) return
  if (photo.state === 'asked') spare.add(address)
  else photos.delete(address)
  const [oldest] = spare
  if (oldest && spare.size > MAX_SPARE) forget(oldest)
}

function forget(address: string): void {
  const src = photos.get(address)?.src
  if (src) URL.revokeObjectURL(src)
  photos.delete(address)
  spare.delete(address)
}

type Download = (address: string) => Promise<Blob>

async function show(address: string, photo: Photo, download: Download): Promise<void> {
  if (photo.state !== 'unseen') return
  photo.state = 'asked'
  try {
    const src = await objectAddressOf(await download(address))
    if (photos.get(address) === photo) photo.src = src
    else URL.revokeObjectURL(src)
  } catch (error) {
    photo.state = 'failed'
    if (spare.has(address)) forget(address)
    logger.app.error('Failed to download avatar', { error: String(error) })
  }
}

/** Calls `then` once the element comes into view. The function that it gives ends the waiting. */
function whenVisible(element: Element, then: () => void): () => void {
  observer ??= new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) if (isIntersecting) waiting.get(target)?.()
  })
  const stop = () => {
    waiting.delete(element)
    observer?.unobserve(element)
  }
  waiting.set(element, () => {
    stop()
    then()
  })
  observer.observe(element)
  return stop
}

/** The object URL of the photo at the address, fetched once the element is in view. Empty until it is there. */
export function usePhoto(
  address: () => string | undefined,
  element: Readonly<Ref<Element | null>>,
  download: Download,
) {
  const current = shallowRef<Photo>()
  watch(
    address,
    (wanted, _, onCleanup) => {
      current.value = undefined
      if (!wanted) return
      const photo = (current.value = take(wanted))
      onCleanup(() => release(wanted, photo))
    },
    { immediate: true },
  )
  watch(
    [current, element],
    ([photo, shown], _, onCleanup) => {
      const wanted = address()
      if (wanted && shown && photo?.state === 'unseen')
        onCleanup(whenVisible(shown, () => void show(wanted, photo, download)))
    },
    { flush: 'post' },
  )
  return computed(() => current.value?.src ?? '')
}
