import { Choices } from '#ui/kit/parts/index.ts'

type WayChoiceProps<Value extends string> = {
  label: string
  value: string
  ways: readonly (readonly [value: Value, name: string, help: string])[]
  onChange(value: Value): void
}

/** One of two ways to go about a skill, each with a line of help. */
export const WayChoice = <Value extends string>({ label, value, ways, onChange }: WayChoiceProps<Value>) => (
  <div className="way-choice">
    <Choices
      label={label}
      value={ways.find(([way]) => way === value)?.[0]}
      options={ways.map(([way, name, help]) => ({
        value: way,
        label: (
          <>
            {name} <small>{help}</small>
          </>
        ),
      }))}
      onChange={onChange}
    />
  </div>
)
