// `npm run interruptions [work] [event]`: interrupts people at work, and prints what they lose by it.
import { env } from 'node:process'

// Chooses the browser that starts fast, as the journeys have it.
env.VITEST = 'true'
await import('#e2e/interruptions/matrix.ts')
