/*
 * Lets the user choose a colour by dragging, by keys or by typing numbers, and reports it as hex
 * digits. The caller owns the hex value, while the component keeps hue, saturation and brightness
 * beside it, because hex can't hold the hue of a grey. Sliders change that state and send the
 * resulting hex; the text fields send hex alone, and the state follows when the value comes back.
 */
import './color-picker.css'
import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { Field, Input } from '#ui/kit/parts/index.ts'

/**
 * h is in degrees from 0 to 360; s and v run from 0 to 1.
 */
type Hsv = { h: number; s: number; v: number }

const pair = (hex: string, place: number): number => {
  // Both digits are tested first, because parseInt would also accept a single digit or stop at a
  // bad one.
  const text = hex.slice(place * 2, place * 2 + 2)
  return /^[0-9a-f]{2}$/i.test(text) ? Number.parseInt(text, 16) : 0
}
/** Red, green and blue from 0 to 255; invalid digits count as 0. */
export const channelsOf = (hex: string): [number, number, number] => [pair(hex, 0), pair(hex, 1), pair(hex, 2)]

/**
 * Rounds to the nearest whole number and pads to two digits: 5 becomes "05". Without the padding
 * the later channels would shift.
 */
const byte = (value: number) =>
  Math.floor(value + 0.5)
    .toString(16)
    .padStart(2, '0')
const hexOf = (channels: readonly number[]): string => channels.map(byte).join('')

export function hexToHsv(hex: string): Hsv {
  const [r, g, b] = channelsOf(hex).map(channel => channel / 255) as [number, number, number]
  const max = Math.max(r, g, b)
  const range = max - Math.min(r, g, b)
  // The largest channel picks the third of the colour circle, and the other two give the offset.
  // For E03E2D (224, 62, 45) red leads: 60 * (62 - 45) / 179 is about 5.7 degrees. Adding 6 before
  // the remainder keeps hues just below red positive.
  const hue = () => {
    // Greys have no range, and dividing by it would give NaN.
    if (range === 0) return 0
    if (max === r) return 60 * (((g - b) / range + 6) % 6)
    return max === g ? 60 * ((b - r) / range + 2) : 60 * ((r - g) / range + 4)
  }
  return { h: hue(), s: max === 0 ? 0 : range / max, v: max }
}

/**
 * Takes 210, 0.5, 0.8 as follows: full is 0.4, part is 0.2, and the fourth triple gives 0, 0.2,
 * 0.4. Adding v - full, which is 0.4, makes 0.4, 0.6, 0.8, or "6699cc".
 */
export function hsvToHex(h: number, s: number, v: number): string {
  const full = v * s
  const part = full * (1 - Math.abs((((h % 360) / 60) % 2) - 1))
  // A hue of 360 lands in the last sixth, where part is 0 by the remainder above, so it gives the
  // same red as 0.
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

/**
 * Exactly six digits, without a leading "#".
 */
export const isHexColor = (text: string) => /^[0-9a-f]{6}$/i.test(text)

/** The picker's state after the value was changed from outside. Greys and black have no hue, so the old one is kept. */
export function followColor(state: Hsv, hex: string): Hsv {
  // Returns the same state object, so the sliders stay where they are while a code is half typed.
  if (!isHexColor(hex)) return state
  const next = hexToHsv(hex)
  return next.s === 0 || next.v === 0 ? { ...next, h: state.h } : next
}

/**
 * value has no "#" and may be incomplete, since the hex field passes on whatever is typed.
 */
type HsvColorPickerProps = { value: string; onChange(hex: string): void }

const within = (value: number, most = 1) => Math.max(0, Math.min(value, most))
const percent = (value: number) => Math.round(value * 100)
const channels = [
  ['R', 'Red channel'],
  ['G', 'Green channel'],
  ['B', 'Blue channel'],
] as const

/** The pointer's position inside the element, from 0 to 1. */
const fraction = ({ currentTarget, clientX, clientY }: PointerEvent) => {
  // Captured drags go on outside the element, so the result is clamped to its edges.
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  return { x: within((clientX - left) / width), y: within((clientY - top) / height) }
}
/** Pointer handlers for dragging. */
const dragging = (move: (event: PointerEvent) => void) => ({
  onPointerDown(event: PointerEvent) {
    // Capturing keeps the moves coming to this element after the pointer has left it.
    event.currentTarget.setPointerCapture(event.pointerId)
    move(event)
  },
  // Bit 1 is the primary button; moves without it are mere hovering and change nothing.
  onPointerMove: (event: PointerEvent) => event.buttons & 1 && move(event),
})

export function HsvColorPicker({ value, onChange }: HsvColorPickerProps) {
  const [state, setState] = useState<Hsv>(() => hexToHsv(value))
  const [seen, setSeen] = useState(value)
  // Adjusts the state during rendering when value changes, including when a change made here comes
  // back from the caller. seen must be updated along with it, or the condition would hold in every
  // render and loop.
  if (seen !== value) {
    setSeen(value)
    setState(followColor(state, value))
  }
  const { h, s, v } = state
  function set(next: Partial<Hsv>) {
    // Sends the hex of the merged state, so changing one part keeps the other two.
    const all = { ...state, ...next }
    setState(all)
    onChange(hsvToHex(all.h, all.s, all.v))
  }
  /** Arrow keys and others for a slider; each key has a change of its own. */
  const keys = (changes: Record<string, (step: number) => Partial<Hsv>>) => (event: KeyboardEvent) => {
    const change = changes[event.key]
    // Other keys, such as Tab, keep their usual effect because preventDefault comes after this
    // check.
    if (!change) return
    event.preventDefault()
    set(change(event.shiftKey ? 10 : 1))
  }
  // Stops at the ends instead of going round: 355 plus 10 gives 360.
  const turn = (by: number) => (step: number) => ({ h: within(h + by * step, 360) })
  // One step is one percent: s at 0.5 goes to 0.6 with Shift held.
  const shift = (name: 's' | 'v', by: number) => (step: number) => ({ [name]: within(state[name] + (by * step) / 100) })
  const [red, green, blue] = channelsOf(value)

  return (
    <form className="color-picker" aria-label="选色器" onSubmit={event => event.preventDefault()}>
      <div
        className="shades"
        role="slider"
        tabIndex={0}
        aria-label="饱和度和明度"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent(s)}
        aria-valuetext={`饱和度${percent(s)}%，明度${percent(v)}%`}
        style={{ background: `hsl(${h} 100% 50%)` }}
        {...dragging(event => {
          const { x, y } = fraction(event)
          // y grows downwards while brightness grows upwards, hence 1 - y.
          set({ s: x, v: 1 - y })
        })}
        onKeyDown={keys({
          ArrowRight: shift('s', 1),
          ArrowLeft: shift('s', -1),
          ArrowUp: shift('v', 1),
          ArrowDown: shift('v', -1),
          Home: () => ({ s: 0 }),
          End: () => ({ s: 1 }),
        })}
      >
        <i style={{ left: `${s * 100}%`, top: `${(1 - v) * 100}%` }} />
      </div>
      <div
        className="hues"
        role="slider"
        tabIndex={0}
        aria-label="色相"
        aria-orientation="vertical"
        aria-valuemin={0}
        aria-valuemax={360}
        aria-valuenow={Math.round(h)}
        {...dragging(event => set({ h: (1 - fraction(event).y) * 360 }))}
        onKeyDown={keys({
          ArrowUp: turn(1),
          ArrowRight: turn(1),
          ArrowDown: turn(-1),
          ArrowLeft: turn(-1),
          Home: () => ({ h: 0 }),
          End: () => ({ h: 360 }),
        })}
      >
        <i style={{ top: `${(1 - h / 360) * 100}%` }} />
      </div>
      <div className="channels">
        {channels.map(([label, name], place) => (
          <Field key={label} label={label}>
            <Input
              aria-label={name}
              maxLength={3}
              inputMode="numeric"
              value={[red, green, blue][place]}
              onChange={({ target }) => {
                const typed = Number(target.value)
                // The pattern is needed besides the limit, as Number turns empty text into 0.
                // Refused input leaves value, and so the field, unchanged.
                if (!/^\d{1,3}$/.test(target.value) || typed > 255) return
                onChange(hexOf(channelsOf(value).map((channel, at) => (at === place ? typed : channel))))
              }}
            />
          </Field>
        ))}
        <Field label="#">
          <Input
            aria-label="十六进制颜色代码"
            maxLength={6}
            value={value}
            onChange={event => onChange(event.target.value)}
          />
        </Field>
        <span
          className="swatch"
          role="img"
          aria-label="当前颜色"
          style={{ background: isHexColor(value) ? `#${value}` : '#000' }}
        />
      </div>
    </form>
  )
}
