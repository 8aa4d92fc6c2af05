// Sums on colours that aren't the theme's: those that the PBX sends, and those read from the page.

type Triple = [number, number, number]

const clamp = (value: number, greatest: number) => Math.min(Math.max(value, 0), greatest)
const toHex = (channels: number[]) =>
  `#${channels.map((channel) => channel.toString(16).padStart(2, '0').slice(-2)).join('')}`

function channelsOf(hex: string): Triple {
  const value = Number.parseInt(hex.replace('#', ''), 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

/** Takes a computed colour; its alpha is dropped. */
export function rgb2hex(text: string): string {
  if (/^#[\da-f]{6}$/i.test(text)) return text
  const found = /^rgba?\((\d+),\s*(\d+),\s*(\d+)(?:,\s*[\d.]+)?\)$/.exec(text)
  if (!found) throw new Error('Invalid RGB format')
  return toHex(found.slice(1).map(Number))
}

/** Hue, saturation and lightness, each from 0 to 1. */
function rgbToHsl(red: number, green: number, blue: number): Triple {
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const lightness = (max + min) / 510
  const range = max - min
  if (range === 0) return [0, 0, lightness]
  let sector = (red - green) / range + 4
  if (max === red) sector = (green - blue) / range + (green < blue ? 6 : 0)
  else if (max === green) sector = (blue - red) / range + 2
  return [sector / 6, range / (lightness > 0.5 ? 510 - max - min : max + min), lightness]
}

function hslToRgb(hue: number, saturation: number, lightness: number): Triple {
  const reach = saturation * Math.min(lightness, 1 - lightness)
  const channel = (shift: number) => {
    const place = (shift + hue * 12) % 12
    return 255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1)))
  }
  return [channel(0), channel(8), channel(4)]
}

/** A shade darker; a colour that is nearly black gets lighter instead. */
export function lightenDarkenColor(hex: string, amount: number): Triple {
  const [hue, saturation, lightness] = rgbToHsl(...channelsOf(hex))
  return hslToRgb(hue, saturation, clamp(lightness > 0.1 ? lightness - amount : lightness + amount / 2, 1))
}

/** The colour in which a text is readable on the given background. */
export function getContrastColor(hex?: string | null): '#000000' | '#FFFFFF' {
  if (!hex) return '#FFFFFF'
  const [red, green, blue] = channelsOf(hex.replace('#', '').slice(0, 6))
  return (299 * red + 587 * green + 114 * blue) / 1000 > 128 ? '#000000' : '#FFFFFF'
}

/** Moves a hex colour by so many percent towards white, or below zero towards black. */
export function adjustColor(color: string, amount: number): string {
  if (!color.startsWith('#')) return color
  const moved = (channel: number) => channel + ((amount > 0 ? 255 - channel : channel) * amount) / 100
  return toHex(channelsOf(color).map((channel) => clamp(Math.trunc(moved(channel)), 255)))
}
