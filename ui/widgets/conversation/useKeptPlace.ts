// Draws only the rows near the view, and holds the reader's place while rows come, go and grow.
import { elementScroll, useVirtualizer, type Range } from '@tanstack/vue-virtual'
import { useEventListener, useResizeObserver } from '@vueuse/core'
import { computed, onMounted, onUpdated, ref, watch, type Ref } from 'vue'

export type Alignment = 'start' | 'center' | 'end'

export interface ScrollingListHandle {
  scrollToIndex(index: number, align: Alignment, behavior?: ScrollBehavior): void
  scrollToEnd(behavior?: ScrollBehavior): void
}

const ESTIMATED_ROW_PX = 56
const RENDER_BUFFER_PX = 400
/** Before the list has its place: the user waits for the rows in view, which may be lower than estimated. */
const FIRST_BUFFER_PX = 100
export const NEAR_TOP_THRESHOLD_PX = 300
/** Offsets have fractions when the page is zoomed. */
export const BOTTOM_EPSILON_PX = 2

/**
 * What grows by itself in a row that may be higher than the view, such as a mail with pictures, says so beforehand with this
 * event. Its detail is the place in the window from which on everything moves down.
 */
export const ROW_GROWS = 'row-grows'

const NOWHERE = { scrollTop: 0, clientHeight: 0, scrollHeight: 0 }

interface Options {
  scroller: Readonly<Ref<HTMLElement | null>>
  content: Readonly<Ref<HTMLElement | null>>
  keys: Readonly<Ref<readonly string[]>>
  /** Indexes of rows that stay drawn wherever the view is. */
  kept: Readonly<Ref<readonly number[]>>
  follows: () => boolean
  /** It is read downwards, and grows only there. */
  fromStart: boolean
  /** How far above its end the view still counts as being there, in pixels. */
  bottomReach: number
  /** The row to draw first, before anything is measured. */
  firstIndex: number
  /** The first rows have been painted. */
  isPlaced: Readonly<Ref<boolean>>
}

export function useKeptPlace({
  scroller,
  content,
  keys,
  kept,
  follows,
  fromStart,
  bottomReach,
  firstIndex,
  isPlaced,
}: Options) {
  /** The reader is at the end, and stays there whatever grows. */
  const isAtBottom = ref(false)
  let lastOffset = 0
  /** Where the view ended in the content. */
  let lastEnd = 0
  let lastHeight = 0

  /** The library's own overscan counts rows, and ours are 30 to 400 px high. */
  function rowsToDraw(
    { startIndex, endIndex, count }: Range,
    buffer: number,
    keptRows: readonly number[],
  ): number[] {
    const rows = virtualizer.value.measurementsCache
    const top = (rows[startIndex]?.start ?? 0) - buffer
    const bottom = (rows[endIndex]?.end ?? 0) + buffer
    let [first, last] = [startIndex, endIndex]
    while (first > 0 && (rows[first]?.start ?? top) > top) first--
    while (last < count - 1 && (rows[last]?.end ?? bottom) < bottom) last++
    const near = Array.from({ length: last - first + 1 }, (_, step) => first + step)
    return [...new Set([...near, ...keptRows])].sort((a, b) => a - b)
  }

  const virtualizer = useVirtualizer<HTMLElement, HTMLElement>(
    computed(() => {
      // The library compares the former keys with the new ones, so each set of options keeps its own.
      const [rowKeys, keptRows] = [keys.value, kept.value]
      const buffer = isPlaced.value ? RENDER_BUFFER_PX : FIRST_BUFFER_PX
      return {
        count: rowKeys.length,
        getItemKey: (index: number) => rowKeys[index] ?? index,
        getScrollElement: () => scroller.value,
        estimateSize: () => ESTIMATED_ROW_PX,
        initialOffset: firstIndex * ESTIMATED_ROW_PX,
        rangeExtractor: (range: Range): number[] => rowsToDraw(range, buffer, keptRows),
        anchorTo: fromStart ? ('start' as const) : ('end' as const),
        followOnAppend: follows(),
        scrollEndThreshold: bottomReach,
        // The browser cuts an offset to the content's height, which Vue would only write after this.
        scrollToFn: (...[offset, how, instance]: Parameters<typeof elementScroll<HTMLElement>>) => {
          content.value?.style.setProperty('height', `${instance.getTotalSize()}px`)
          elementScroll(offset, how, instance)
        },
      }
    }),
  )
  /** The keys of rows that are about to grow within the view or below it: what is being read stays by itself. */
  const growingBelow = new Set<unknown>()
  useEventListener(content, ROW_GROWS, ({ target, detail }: CustomEvent<number>) => {
    const row = (target as Element).closest<HTMLElement>('[data-index]')
    const key = keys.value[Number(row?.dataset.index)]
    if (detail >= (scroller.value?.getBoundingClientRect().top ?? 0)) growingBelow.add(key)
    else growingBelow.delete(key)
  })
  virtualizer.value.shouldAdjustScrollPositionOnItemSizeChange = (row, _change, { scrollOffset }) =>
    !growingBelow.delete(row.key) &&
    (fromStart ? row.end <= (scrollOffset ?? 0) : row.start <= (scrollOffset ?? 0) + 1)

  function distanceToBottom(): number {
    const box = scroller.value
    return box ? box.scrollHeight - box.clientHeight - box.scrollTop : 0
  }

  /**
   * Only a move upwards leaves the bottom: content that grew since the last scroll doesn't, nor a composer that grows or
   * shrinks. Above a smaller composer the offset is less, but the view ends where it did; above a larger one the view ends
   * earlier, but at the same offset. One whose text is replaced does both at once.
   */
  function noteScroll(): void {
    const { scrollTop: offset, clientHeight, scrollHeight } = scroller.value ?? NOWHERE
    const end = offset + clientHeight
    const wasAtEnd = offset >= lastOffset && lastEnd >= scrollHeight - bottomReach
    if (wasAtEnd || distanceToBottom() <= bottomReach) isAtBottom.value = true
    else if ((offset < lastOffset && end <= lastEnd - 1 && clientHeight === lastHeight) || !follows())
      isAtBottom.value = false
    lastOffset = offset
    lastEnd = wasAtEnd ? scrollHeight : end
  }

  // The library holds the place by the offset that it last heard of, and a scroll is only reported with the next frame.
  watch(
    keys,
    () => {
      const box = scroller.value
      if (box && !isAtBottom.value && box.scrollTop !== lastOffset) box.dispatchEvent(new Event('scroll'))
    },
    { flush: 'sync' },
  )

  // Left to the library, rows are measured with the next frame: until then the text is out of place, and a scroll is undone.
  // That includes the row that was the first, which loses its day line when older ones come.
  // All are read before any is told: each change in between would have the page laid out again.
  function measureRows(): void {
    const drawn = [...(content.value?.querySelectorAll<HTMLElement>(':scope > [data-index]') ?? [])]
    const sizes = drawn.map((row) => [Number(row.dataset.index), row.offsetHeight] as const)
    for (const [index, height] of sizes) if (height > 0) virtualizer.value.resizeItem(index, height)
    // From now on the library watches these rows, and no longer those that are gone.
    for (const row of [null, ...drawn]) virtualizer.value.measureElement(row)
  }
  onMounted(measureRows)
  onUpdated(measureRows)

  useResizeObserver([scroller, content], () => {
    const box = scroller.value
    lastHeight = box?.clientHeight ?? 0
    if (box && isAtBottom.value && follows()) box.scrollTop = box.scrollHeight
  })

  function scrollToIndex(index: number, align: Alignment, behavior: ScrollBehavior = 'auto'): void {
    isAtBottom.value = false
    // Measured afterwards, the row at the top would push its own beginning out of view.
    measureRows()
    virtualizer.value.scrollToIndex(index, { align, behavior, onSettled: noteScroll })
  }

  function scrollToEnd(behavior: ScrollBehavior = 'auto'): void {
    virtualizer.value.scrollToEnd({ behavior })
    if (behavior !== 'smooth') isAtBottom.value = true
  }

  return { virtualizer, isAtBottom, distanceToBottom, noteScroll, scrollToIndex, scrollToEnd }
}
