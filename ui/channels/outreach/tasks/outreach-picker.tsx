import { ChecklistPicker } from '#ui/kit/parts/index.ts'

type OutreachPickerProps = {
  label: string
  choices: readonly { id: string; name: string }[]
  value: readonly string[]
  onChange(ids: string[]): void
  disabled?: boolean
  /** The choices are on their way. */
  loading?: boolean
  /** How a chosen one is called that exists no more. Without it the choices may be only a part of all there are. */
  missing?: string
}

/** Several accounts, tags or people, found by their names. */
export function OutreachPicker({ label, choices, value, missing, ...rest }: OutreachPickerProps) {
  const names = choices.filter(({ id }) => value.includes(id)).map(({ name }) => name)
  return (
    <ChecklistPicker
      {...rest}
      label={label}
      placeholder={label}
      options={choices}
      value={value}
      missing={missing}
      summary={names.length === 0 ? `已选${value.length}项` : missing ? undefined : names.join('、')}
      searchLabel={`${label}搜索`}
      searchHint="搜索..."
      empty="没有找到选项"
    />
  )
}
