// Drawn portraits for the colleagues who begin with a picture.

const SKINS = ['#c68a62', '#8d5a3c', '#e3b18c']
const HAIR = ['#231a17', '#4a2c1b']

export const portraitFile = (extension: string): string => `${extension}-portrait.svg`

/** How somebody looks, in pictures as in films. */
export function looksOf(extension: string) {
  const seed = Number(extension)
  return { hue: (seed * 47) % 360, skin: SKINS[seed % SKINS.length], hair: HAIR[seed % HAIR.length] }
}

export function drawPortrait(extension: string): string {
  const { hue, skin, hair } = looksOf(extension)
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
    <rect width="96" height="96" fill="hsl(${hue} 45% 78%)"/>
    <ellipse cx="48" cy="40" rx="22" ry="24" fill="${hair}"/>
    <ellipse cx="48" cy="100" rx="36" ry="28" fill="hsl(${hue + 150} 35% 35%)"/>
    <path d="M41 58h14v16a7 7 0 0 1-14 0z" fill="${skin}"/>
    <ellipse cx="48" cy="46" rx="16" ry="19" fill="${skin}"/>
    <path d="M30 42q2-20 20-19t16 19q-14-3-20-11-5 8-16 11" fill="${hair}"/>
    <path d="M42 47v1M54 47v1M43 56q5 4 10 0" fill="none" stroke="${hair}" stroke-width="2.4" stroke-linecap="round"/>
  </svg>`
}
