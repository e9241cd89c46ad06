/*
 * Edits a waiting step, either as a duration or as a time on a given day. A duration is stored as
 * one number of seconds, which three Part fields split up for display and put together again on
 * input.
 */
import { useRef } from 'react'
import { waitNode } from '#common/channels/flows/factories.ts'
import type { WaitNode } from '#common/channels/flows/records.ts'
import { Field, Input, NumberInput } from '#ui/kit/parts/index.ts'
import { Choice } from '../choice.tsx'
import type { NodeFormProps } from './form.ts'

/**
 * A remainder by infinity leaves the number as it is, so hours aren't wrapped at 24 or 60.
 */
const units = [
  { unit: '时', size: 3600, max: 720, among: Number.POSITIVE_INFINITY },
  { unit: '分', size: 60, max: 59, among: 60 },
  { unit: '秒', size: 1, max: 59, among: 60 },
] as const

type PartProps = (typeof units)[number] & { seconds: number; onChange(seconds: number): void }

/** One part of a duration. More than fits goes over into the larger parts. */
function Part({ unit, size, max, among, seconds, onChange }: PartProps) {
  // For 90061 seconds this gives 25 hours, 1 minute (1501 % 60) and 1 second.
  const value = Math.floor(seconds / size) % among
  /** The other parts, as they were when the typing began: the field shows what is typed, not what has gone over. */
  const rest = useRef<number | null>(null)
  return (
    <span className="beside">
      <NumberInput
        aria-label={`等待${unit}`}
        min={0}
        max={max}
        value={value}
        onBlur={() => {
          rest.current = null
        }}
        onChange={next => {
          // Say seconds is 3605 and 75 minutes come in: the rest is 3605 and the total 8105, or
          // 2:15:05. Taking the rest anew at the next key would give 7205 and count the extra hour
          // twice.
          rest.current ??= seconds - value * size
          onChange(Math.max(0, rest.current + next * size))
        }}
      />
      {unit}
    </span>
  )
}

/**
 * Switching the mode keeps nothing but the id. A time input may leave out zero seconds, so 12:30
 * is stored as 12:30:00, while an emptied field stays empty.
 */
export const WaitForm = ({ node, change, renew }: NodeFormProps<WaitNode>) => (
  <>
    <Choice
      label="等待类型"
      value={node.mode}
      options={[
        ['duration', '固定时长'],
        ['until', '指定时间'],
      ]}
      onChange={mode =>
        renew(({ id }) =>
          mode === 'until' ? { id, type: 'wait', mode, day: 1, time: '00:00:00' } : { ...waitNode(), id },
        )
      }
    />
    {node.mode === 'until' ? (
      <div className="flow-pair">
        <Field label="第 N 天 (事件发生算第1天)">
          <NumberInput min={1} max={31} value={node.day} onChange={day => change({ day })} />
        </Field>
        <Field label="具体时刻">
          <Input
            type="time"
            step={1}
            value={node.time}
            onChange={({ target: { value } }) => change({ time: value.length === 5 ? `${value}:00` : value })}
          />
        </Field>
      </div>
    ) : (
      <div className="flow-duration">
        {units.map(unit => (
          <Part key={unit.unit} {...unit} seconds={node.seconds} onChange={seconds => change({ seconds })} />
        ))}
      </div>
    )}
  </>
)
