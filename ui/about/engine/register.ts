// Adds the usage report to the page.
import { sendReport } from '#ui/about/engine/usageReport.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'

export const usageReport = { sendReport }

registerEngine('usageReport', usageReport)
