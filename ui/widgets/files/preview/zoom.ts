// The arithmetic of zooming and of paging through a preview.
import { clamp } from '@vueuse/core'

export const WHEEL_FACTOR = 0.001
export const PDF_MIN_SCALE = 0.5
export const PDF_MAX_SCALE = 4
export const PDF_STEP = 0.25
/** How long the wheel is ignored after a zoom: a touchpad goes on sending its events after the keys are let go. */
const MOMENTUM_WINDOW_MS = 200

export const clampPdfScale = (scale: number): number => clamp(scale, PDF_MIN_SCALE, PDF_MAX_SCALE)

export function decideWheelAction(
  event: Pick<WheelEvent, 'ctrlKey' | 'metaKey' | 'timeStamp'>,
  lastZoomTime: number,
): { action: 'zoom' | 'suppress' | 'passthrough'; lastZoomTime: number } {
  if (event.ctrlKey || event.metaKey) return { action: 'zoom', lastZoomTime: event.timeStamp }
  return {
    action: event.timeStamp - lastZoomTime < MOMENTUM_WINDOW_MS ? 'suppress' : 'passthrough',
    lastZoomTime,
  }
}

/** The page that shows most of itself; of two that show equally much, the earlier one. */
export function pickMostVisiblePage(
  candidates: readonly { page: number; top: number; bottom: number }[],
  viewportTop: number,
  viewportBottom: number,
  fallback: number,
): number {
  let best = { page: fallback, overlap: -1 }
  for (const { page, top, bottom } of candidates) {
    const overlap = Math.min(bottom, viewportBottom) - Math.max(top, viewportTop)
    if (overlap > best.overlap) best = { page, overlap }
  }
  return best.page
}
