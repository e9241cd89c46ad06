import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { Field, Input } from '#ui/kit/parts/index.ts'
import { channelsOf, followColor, type Hsv, hexOf, hexToHsv, hsvToHex, isHexColor } from './hsv.ts'
import './color-picker.css'

export type HsvColorPickerProps = { value: string; onChange(hex: string): void }

const within = (value: number, most = 1) => Math.max(0, Math.min(value, most))
const percent = (value: number) => Math.round(value * 100)
const channels = [
  ['R', 'Red channel'],
  ['G', 'Green channel'],
  ['B', 'Blue channel'],
] as const

/** Where the pointer is inside the element, from 0 to 1. */
const fraction = ({ currentTarget, clientX, clientY }: PointerEvent) => {
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  return { x: within((clientX - left) / width), y: within((clientY - top) / height) }
}
/** A press and what follows it while the button is held. */
const dragging = (move: (event: PointerEvent) => void) => ({
  onPointerDown(event: PointerEvent) {
    event.currentTarget.setPointerCapture(event.pointerId)
    move(event)
  },
  onPointerMove: (event: PointerEvent) => event.buttons & 1 && move(event),
})

export function HsvColorPicker({ value, onChange }: HsvColorPickerProps) {
  const [state, setState] = useState<Hsv>(() => hexToHsv(value))
  const [seen, setSeen] = useState(value)
  if (seen !== value) {
    setSeen(value)
    setState(followColor(state, value))
  }
  const { h, s, v } = state
  function set(next: Partial<Hsv>) {
    const all = { ...state, ...next }
    setState(all)
    onChange(hsvToHex(all.h, all.s, all.v))
  }
  /** The keys of a slider; each has its own change. */
  const keys = (changes: Record<string, (step: number) => Partial<Hsv>>) => (event: KeyboardEvent) => {
    const change = changes[event.key]
    if (!change) return
    event.preventDefault()
    set(change(event.shiftKey ? 10 : 1))
  }
  const turn = (by: number) => (step: number) => ({ h: within(h + by * step, 360) })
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
