import { memo, useRef, useState } from 'react'
import type { CreationModel } from '#common/creation/models.ts'
import type { CreationForm } from '#ui/creation/model/form/form.ts'
import {
  Field,
  NativeSelect,
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from '#ui/kit/parts/index.ts'

type CreationOptionSelectProps = {
  label: string
  value: string | number
  /** The values that are allowed now. */
  values: readonly (string | number)[]
  /** The labels of values. */
  labels?: Readonly<Record<string, string>>
  onChange(value: string): void
  disabled?: boolean
}

/**
 * A setting whose options depend on others. A value that isn't allowed any more stays visible until another is chosen.
 */
export const CreationOptionSelect = memo(function CreationOptionSelect(props: CreationOptionSelectProps) {
  const { label, value, values, labels = {}, onChange, disabled = false } = props
  const nameOf = (each: string | number) => labels[each] ?? each
  return (
    <Field label={label}>
      <NativeSelect
        aria-label={label}
        value={value}
        disabled={disabled}
        onChange={event => onChange(event.target.value)}
      >
        {!values.includes(value) && (
          <option value={value}>{value === '' ? '请选择' : `${nameOf(value)} · 需调整`}</option>
        )}
        {values.map(each => (
          <option key={each} value={each}>
            {nameOf(each)}
          </option>
        ))}
      </NativeSelect>
    </Field>
  )
})

type ModelSelectProps = {
  /** The accessible name; the visible label is the same everywhere. */
  name: string
  modelId: string
  choices: readonly CreationModel[]
  /** The label of a model that isn't offered any more. */
  missing: string
  update(change: Partial<CreationForm>): void
}

/** "生成模型". A model that always makes sound switches it on. */
export const ModelSelect = memo(function ModelSelect({ name, modelId, choices, missing, update }: ModelSelectProps) {
  function choose(id: string) {
    const model = choices.find(each => each.id === id)
    if (!model) return
    const { audio, adapter } = model.capabilities
    update({
      modelId: id,
      ...(audio === 'native' && { audio: true }),
      // Only this model has the control that could change it back.
      ...(adapter !== 'kling_omni' && { storyboard: 'single' }),
    })
  }
  return (
    <Field label="生成模型">
      <NativeSelect aria-label={name} value={modelId} onChange={event => choose(event.target.value)}>
        {!choices.some(({ id }) => id === modelId) && <option value={modelId}>{missing}</option>}
        {choices.map(({ id, name = id }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </NativeSelect>
    </Field>
  )
})

type CommerceSelectProps<Value extends string> = {
  /** The accessible name. A visible label is the caller's (`Field`). */
  label: string
  value: Value | ''
  options: readonly { value: Value; label: string }[]
  onChange(value: Value): void
  disabled?: boolean
}

const [LOWEST, HIGHEST, MARGIN] = [36, 176, 8]

/** A select with few options. Its list always opens downwards and ends inside the window. */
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
      {/* The list is cut to the room below the trigger, so it avoids collisions at the sides only and never flips. */}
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
