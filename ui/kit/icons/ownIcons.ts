// The icons that the library lacks, drawn on its grid of 24.
import { createLucideIcon, type LucideIconNode } from '@lucide/vue'

const dot = (cx: number, cy: number): LucideIconNode => [
  'circle',
  { cx, cy, r: 1.7, fill: 'currentColor', stroke: 'none' },
]

export const Keypad = createLucideIcon('keypad', [
  ...[6, 12, 18].flatMap((x) => [4, 9.5, 15].map((y) => dot(x, y))),
  dot(12, 20.5),
])

export const HangUp = createLucideIcon('hang-up', [
  [
    'path',
    {
      d: 'M13.832 16.568a1 1 0 0 0 1.213-.303l.355-.465A2 2 0 0 1 17 15h3a2 2 0 0 1 2 2v3a2 2 0 0 1-2 2A18 18 0 0 1 2 4a2 2 0 0 1 2-2h3a2 2 0 0 1 2 2v3a2 2 0 0 1-.8 1.6l-.468.351a1 1 0 0 0-.292 1.233 14 14 0 0 0 6.392 6.384',
      transform: 'rotate(135 12 12) translate(.9 -.9)',
      fill: 'currentColor',
      'stroke-width': 1,
    },
  ],
])
