/**
 * Converts colours between six hex digits without a leading # and hue, saturation and value. Hue
 * is in degrees from 0 to 360, saturation and value are fractions from 0 to 1, and channels go in
 * the order red, green, blue. followColor checks outside text before hexToHsv, which would read a
 * broken pair as 0.
 */
export type Hsv = { h: number; s: number; v: number }

const pair = (hex: string, place: number): number => {
  const text = hex.slice(place * 2, place * 2 + 2)
  return /^[0-9a-f]{2}$/i.test(text) ? Number.parseInt(text, 16) : 0
}
/** Red, green and blue from 0 to 255; what can't be read counts as none. */
export const channelsOf = (hex: string): [number, number, number] => [pair(hex, 0), pair(hex, 1), pair(hex, 2)]

const byte = (value: number) =>
  Math.floor(value + 0.5)
    .toString(16)
    .padStart(2, '0')
export const hexOf = (channels: readonly number[]): string => channels.map(byte).join('')

export function hexToHsv(hex: string): Hsv {
  const [r, g, b] = channelsOf(hex).map(channel => channel / 255) as [number, number, number]
  const max = Math.max(r, g, b)
  const range = max - Math.min(r, g, b)
  const hue = () => {
    if (range === 0) return 0
    // Adding 6 before the remainder keeps the hue from going negative: ff00ff gives (0 - 1) / 1 +
    // 6 = 5, so 300 degrees.
    if (max === r) return 60 * (((g - b) / range + 6) % 6)
    return max === g ? 60 * ((b - r) / range + 2) : 60 * ((r - g) / range + 4)
  }
  return { h: hue(), s: max === 0 ? 0 : range / max, v: max }
}

export function hsvToHex(h: number, s: number, v: number): string {
  const full = v * s
  // Hue 120, saturation 1 and value 0.5 give full 0.5, part 0 and the third triple, so 008000.
  const part = full * (1 - Math.abs((((h % 360) / 60) % 2) - 1))
  const sixth = h < 60 ? 0 : h < 120 ? 1 : h < 180 ? 2 : h < 240 ? 3 : h < 300 ? 4 : 5
  const triples = [
    [full, part, 0],
    [part, full, 0],
    [0, full, part],
    [0, part, full],
    [part, 0, full],
    [full, 0, part],
  ]
  return hexOf((triples[sixth] ?? []).map(channel => (channel + v - full) * 255))
}

export const isHexColor = (text: string) => /^[0-9a-f]{6}$/i.test(text)

/** The next state for a colour that came from outside; greys and black have no hue of their own. */
export function followColor(state: Hsv, hex: string): Hsv {
  if (!isHexColor(hex)) return state
  const next = hexToHsv(hex)
  return next.s === 0 || next.v === 0 ? { ...next, h: state.h } : next
}
