// The wallboard's figures as texts and percentages.
import type { FigurePart } from '#ui/dashboards/wallboard/DashboardNumber.vue'

/**
 * The shares of answered and abandoned calls, in percent. They add up to 100, and a share is 0 only where there was no
 * such call.
 */
export function sharesOf(answered?: number, abandoned?: number): { answered?: number; abandoned?: number } {
  if (answered === undefined || abandoned === undefined) return {}
  const total = answered + abandoned
  if (total === 0) return { answered: 0, abandoned: 0 }
  const exact = (answered * 100) / total
  const percent = exact < 1 ? Math.ceil(exact) : exact > 99 ? Math.floor(exact) : Math.round(exact)
  return { answered: percent, abandoned: 100 - percent }
}

/** An average as minutes and seconds. An hour counts as 60 minutes. */
export function durationParts(average?: number): FigurePart[] {
  if (average === undefined) return [{ value: undefined }]
  const seconds = Math.round(average)
  if (seconds < 60) return [{ value: seconds, unit: 's' }]
  const minutes = { value: Math.floor(seconds / 60), unit: 'min' }
  return seconds % 60 ? [minutes, { value: seconds % 60, unit: 's' }] : [minutes]
}
