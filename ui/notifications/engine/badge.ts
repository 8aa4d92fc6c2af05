// The number of unread items on the program's icon. On Windows the page draws it, in the system's accent colour.
import { desktopAPI } from '#ui/foundation/desktop.ts'

const DEFAULT_BADGE_COLOR = '#2f79b2'
const BADGE_RADIUS = 16
const BADGE_FONT = '20px "Segoe UI Semibold", sans-serif'
const BADGE_MAX = 99
/** Keeps the maximum and its plus inside the disc. */
const BADGE_FONT_SCALE = 1.4

let accentColor = DEFAULT_BADGE_COLOR
/** What the badge shows, for drawing it anew in another colour. It is set once the accent colour is followed. */
let shown: { count: number; nonMutedCount: number } | undefined

/** The digits' colour on a disc of "#rrggbb". */
export function autoFontColor(color: string): string {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
  // In whole numbers, so that the middle grey is exactly the middle.
  return 2126 * red + 7152 * green + 722 * blue > 1_280_000 ? '#000000' : '#FFFFFF'
}

/** A PNG as a data address; none where the page can't draw. */
function renderWindowsBadge(count: number, color: string): string | undefined {
  const canvas = Object.assign(document.createElement('canvas'), {
    width: 2 * BADGE_RADIUS,
    height: 2 * BADGE_RADIUS,
  })
  const pen = canvas.getContext('2d')
  if (!pen) return undefined
  const isOver = count > BADGE_MAX
  pen.fillStyle = color
  pen.arc(BADGE_RADIUS, BADGE_RADIUS, BADGE_RADIUS, 0, 2 * Math.PI)
  pen.fill()
  pen.fillStyle = autoFontColor(color)
  pen.font = isOver
    ? BADGE_FONT.replace(/\d+/, (size) => String(Number(size) / BADGE_FONT_SCALE))
    : BADGE_FONT
  pen.textAlign = 'center'
  pen.textBaseline = 'middle'
  pen.fillText(isOver ? `${BADGE_MAX}+` : String(count), BADGE_RADIUS, BADGE_RADIUS)
  return canvas.toDataURL('image/png')
}

function initWindowsBadgeColor(): void {
  void desktopAPI?.getAccentColor().then((color) => (accentColor = color))
  desktopAPI?.onAccentColorChanged((color) => {
    accentColor = color
    if (shown) updateNotificationCount(shown.count, shown.nonMutedCount)
  })
}

/** Only what isn't muted draws attention. 0 clears the badge and stops the flashing. */
export function updateNotificationCount(count: number, nonMutedCount = count): void {
  const isDrawn = desktopAPI?.platform === 'win32'
  if (isDrawn && !shown) initWindowsBadgeColor()
  shown = { count, nonMutedCount }
  const picture = isDrawn && count > 0 ? renderWindowsBadge(count, accentColor) : undefined
  desktopAPI?.updateNotificationCount(count, picture, nonMutedCount)
}
