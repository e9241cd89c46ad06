import { useRef, useState } from 'react'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#ui/kit/parts/index.ts'

export type CommerceSelectProps<Value extends string> = {
  /** What is chosen here: the name of the control. A visible caption is the caller's (`Field`). */
  label: string
  value: Value | ''
  options: readonly { value: Value; label: string }[]
  onChange(value: Value): void
  disabled?: boolean
}

const [LOWEST, HIGHEST, MARGIN] = [36, 176, 8]

/** One of a few settings. Its list always opens downwards and ends inside the window. */
export function CommerceSelect<Value extends string>(props: CommerceSelectProps<Value>) {
  const { label, value, options, onChange, disabled = false } = props
  const trigger = useRef<HTMLButtonElement>(null)
  const [room, setRoom] = useState(HIGHEST)
  const measure = () => {
    const below = window.innerHeight - (trigger.current?.getBoundingClientRect().bottom ?? 0) - MARGIN
    setRoom(Math.max(LOWEST, Math.min(HIGHEST, below)))
  }
  return (
    <Select
      value={value}
      disabled={disabled}
      onOpenChange={open => open && measure()}
      onValueChange={picked => {
        const option = options.find(each => each.value === picked)
        if (option) onChange(option.value)
      }}
    >
      <SelectTrigger ref={trigger} aria-label={label}>
        <SelectValue placeholder="请选择" />
      </SelectTrigger>
      {/* It has room below, so that only its sides are kept inside the window; without room it may not turn upwards. */}
      <SelectContent side="bottom" avoidCollisions={room > LOWEST} style={{ maxHeight: room }}>
        {options.map(option => (
          <SelectItem key={option.value} value={option.value}>
            {option.label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
