// `npm run interruptions [work] [event]`: interrupts people at work, and prints what they lose by it.
// The journeys' browser starts fast.
process.env.VITEST = 'true'
await import('#e2e/interruptions/matrix.ts')
