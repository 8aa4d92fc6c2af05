// The colours and sizes of the performance charts. Gradients are worked out from these colours, so no theme has them;
// white numbers stand on them.

export const WORKLOAD_COLORS = { GRADIENT_START: '#D4A017', GRADIENT_END: '#F6E05E' } as const

export const GRADIENT_COLORS = {
  RED_START: '#712c2c',
  RED_END: '#ff6e88',
  GREEN_START: '#14532d',
  GREEN_END: '#4fd08a',
  MESSAGING_START: '#5b3f97',
  MESSAGING_END: '#9a7fd0',
} as const

/** The colours that queues get in turn. */
export const CHART_COLORS = [
  '#2f6fb3',
  '#2a8577',
  '#b0602a',
  '#7a58ad',
  '#a5475d',
  '#66792c',
  '#357f9e',
  '#84664a',
] as const

export const CHANNEL_COLORS: Readonly<Record<string, string>> = {
  voice: '#2f6fb3',
  livechat: '#2a8577',
  email: '#b0602a',
  whatsapp: '#2b8a4b',
  sms: '#7a58ad',
  facebook: '#3d5fb0',
}

export const CHART_COLOR_FALLBACK = '#7c8794'

/** How far a gradient goes towards white, in percent. */
export const CHART_SETTINGS = { DARKEN_PERCENTAGE: 5, LIGHTEN_PERCENTAGE: 50, DEFAULT_MAX_VALUE: 10 } as const

/** The side of the square in which a donut is drawn; the next two are in its units. */
export const VIEWBOX_SIZE = 100
export const STROKE_WIDTH = 22
/** A shorter slice has no room for its number. */
export const MIN_SEGMENT_LENGTH_FOR_LABEL = 8

/** In pixels. A window lower than the reference has smaller donuts. */
export const DESIGN_REFERENCE_HEIGHT = 900
export const BASE_PIE_CHART_SIZE = 250
export const MIN_PIE_CHART_SIZE = 130

export const GAUGE_CHART_PERFORMANCE_SIZE = 26

/** Above it an agent has more to do than they should. */
export const MAX_WORKLOAD_PERCENTAGE = 100

export const STATS_FETCH_INTERVAL = 30_000
