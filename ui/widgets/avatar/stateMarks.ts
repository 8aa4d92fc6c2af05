// The shapes of the marks for presences, agents and tickets, on a grid of 12.
const DISC = 'M6 0a6 6 0 1 0 0 12A6 6 0 0 0 6 0Z'

export const shapes = {
  available: `${DISC}M8.3 3.6 5.3 6.7 3.8 5.2 2.7 6.3 5.3 8.9 9.4 4.7Z`,
  busy: DISC,
  dnd: `${DISC}M3.3 5a1 1 0 0 0 0 2h5.4a1 1 0 0 0 0-2Z`,
  away: `${DISC}M5.2 2.6v3.9l2.7 2 .9-1.2-2.1-1.55V2.6Z`,
  paused: `${DISC}M3.9 3.4v5.2h1.4V3.4Zm2.8 0v5.2h1.4V3.4Z`,
  offline: `${DISC}M6 1.8a4.2 4.2 0 1 0 0 8.4 4.2 4.2 0 0 0 0-8.4Z`,
  'on-call':
    'M1.9.4h1.6c.8 0 1.4.6 1.4 1.4v1.5c0 .5-.2.9-.6 1.2l-.2.2a7 7 0 0 0 3.2 3.2l.2-.2c.3-.4.7-.6 1.2-.6h1.5c.8 0 1.4.6 1.4 1.4v1.6c0 .8-.6 1.5-1.4 1.5A9.8 9.8 0 0 1 .4 1.8C.4 1 1.1.4 1.9.4Z',
  custom: 'M6 0a6 6 0 0 0-5.3 8.8L0 12l3.2-.7A6 6 0 1 0 6 0Z',
  ringing:
    'M6 .3a3.8 3.8 0 0 0-3.8 3.8c0 2.6-.7 3.4-1.4 4.2-.3.4 0 1 .5 1h9.4c.5 0 .8-.6.5-1-.7-.8-1.4-1.6-1.4-4.2A3.8 3.8 0 0 0 6 .3ZM4.3 10.2a1.75 1.75 0 0 0 3.4 0Z',
}
export type StateMarkName = keyof typeof shapes
