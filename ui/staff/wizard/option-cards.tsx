import { Check } from 'lucide-react'
import { oneStop } from '#ui/kit/parts/index.ts'

type OptionCardsProps = {
  label: string
  value: string
  options: readonly { value: string; title: string; description: string; more?: string }[]
  onChange(value: string): void
}

/** One of a few that need a sentence each. */
export const OptionCards = ({ label, value, options, onChange }: OptionCardsProps) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
  <div ref={oneStop} className="staff-options" role="group" aria-label={label}>
    {options.map(option => (
      <button
        key={option.value}
        type="button"
        className="choice"
        aria-pressed={option.value === value}
        onClick={() => onChange(option.value)}
      >
        <b>{option.title}</b>
        <Check className="icon" />
        <span>{option.description}</span>
        {option.more && <small className="small quiet">{option.more}</small>}
      </button>
    ))}
  </div>
)
