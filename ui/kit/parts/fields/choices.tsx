import { type ReactNode, useId } from 'react'
import { oneStop } from './one-stop.ts'

export type ChoiceProps<Value extends string> = {
  /** The group's accessible name. */
  label: string
  value: Value | undefined
  /** `title` can say why an option is disabled, `name` what a short label means. */
  options: readonly { value: Value; label: ReactNode; name?: string; disabled?: boolean; title?: string }[]
  onChange(value: Value): void
}

const buttons =
  (group: string, option?: string) =>
  <Value extends string>({ label, value, options, onChange }: ChoiceProps<Value>) => (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
    <div ref={oneStop} className={group} role="group" aria-label={label}>
      {options.map(each => (
        <button
          key={each.value}
          type="button"
          className={option}
          aria-pressed={each.value === value}
          disabled={each.disabled}
          aria-label={each.name}
          title={each.title}
          onClick={() => onChange(each.value)}
        >
          {each.label}
        </button>
      ))}
    </div>
  )

/** A choice of two to four, side by side in a bar. */
export const Segments = buttons('segments')
/** A choice of many, in a grid. */
export const Choices = buttons('choices', 'choice')

export type RadiosProps<Value extends string> = ChoiceProps<Value> & {
  /** Content beside an option, such as its help. */
  beside?(value: Value): ReactNode
}

/** A choice of a few that need more words, below each other. */
export function Radios<Value extends string>({ label, value, options, onChange, beside }: RadiosProps<Value>) {
  const name = useId()
  return (
    <div className="stack radios" role="radiogroup" aria-label={label}>
      {options.map(each => (
        <div key={each.value} className="beside">
          <label className="check">
            <input
              type="radio"
              name={name}
              checked={each.value === value}
              disabled={each.disabled}
              onChange={() => onChange(each.value)}
            />
            {each.label}
          </label>
          {beside?.(each.value)}
        </div>
      ))}
    </div>
  )
}
