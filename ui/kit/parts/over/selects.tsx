import { Check, ChevronDown } from 'lucide-react'
import { Select as Radix } from 'radix-ui'
import { type ComponentProps, type ReactNode, useState } from 'react'
import { NAMESAKE_NOTE, namesakesIn } from '../../namesakes.ts'
import { Button } from '../buttons.tsx'
import { classes } from '../classes.ts'
import { Checkbox, SearchInput, useFieldControl } from '../fields/fields.tsx'
import { useStaysOpen } from './menus.tsx'
import { Popover, PopoverContent, PopoverTrigger } from './popovers.tsx'

/** A select whose entries hold more than text. For plain texts `NativeSelect` is lighter. */
export const Select = Radix.Root
export const SelectValue = Radix.Value

export const SelectTrigger = ({ className, children, ...rest }: ComponentProps<typeof Radix.Trigger>) => (
  <Radix.Trigger {...useFieldControl(rest)} className={classes('input', 'select-trigger', className)}>
    <span className="cut">{children}</span>
    <Radix.Icon asChild>
      <ChevronDown className="icon" />
    </Radix.Icon>
  </Radix.Trigger>
)

export const SelectContent = ({ className, children, ...rest }: ComponentProps<typeof Radix.Content>) => (
  <Radix.Portal>
    <Radix.Content
      position="popper"
      sideOffset={4}
      {...rest}
      {...useStaysOpen(rest.onPointerDownOutside)}
      className={classes('menu', className)}
    >
      <Radix.Viewport>{children}</Radix.Viewport>
    </Radix.Content>
  </Radix.Portal>
)

export const SelectItem = ({ className, children, ...rest }: ComponentProps<typeof Radix.Item>) => (
  <Radix.Item {...rest} className={classes('row', className)}>
    <Radix.ItemText>{children}</Radix.ItemText>
    <Radix.ItemIndicator asChild>
      <Check className="icon push" />
    </Radix.ItemIndicator>
  </Radix.Item>
)

export type ChecklistOption = { id: string; name: string; label?: ReactNode }

export type ChecklistPickerProps = {
  /** The control's accessible name. */
  label: string
  options: readonly ChecklistOption[]
  value: readonly string[]
  onChange(ids: string[]): void
  placeholder?: string
  /** Shown when there are no options, or none that match the search. */
  empty?: string
  /** The name of the search field, which only long lists have. */
  searchLabel?: string
  /** The search field's placeholder; with it a short list has a search field, too. */
  searchHint?: string
  /** The most options that can be ticked. */
  most?: number
  /** The options are on their way. */
  loading?: boolean
  /** Why the options couldn't be loaded. */
  error?: string
  /** The same with a link or a button that helps. */
  notice?: ReactNode
  /** The name of chosen options that no longer exist, which can still be unticked. */
  missing?: string
  /** Replaces the names of the chosen options on the button. */
  summary?: string
  /** Offers a button that clears the choice. */
  clearable?: boolean
  /** A chosen option may have namesakes that aren't among the options. */
  doubtful?: boolean
  onOpenChange?(open: boolean): void
  disabled?: boolean
  className?: string
}

const SHORT = 8

/** A multi-select: a button with the names of the chosen options, and a list to tick them. */
export function ChecklistPicker({
  label,
  options,
  value,
  onChange,
  placeholder = '请选择',
  empty = '暂无数据',
  searchLabel = '搜索',
  searchHint,
  most = Number.POSITIVE_INFINITY,
  loading,
  error,
  notice,
  missing,
  summary,
  clearable,
  doubtful,
  onOpenChange,
  disabled,
  className,
}: ChecklistPickerProps) {
  const [words, setWords] = useState('')
  const wanted = words.trim().toLowerCase()
  const gone = missing && !loading ? value.filter(id => !options.some(option => option.id === id)) : []
  const offered = [...options, ...gone.map((id): ChecklistOption => ({ id, name: missing ?? id }))]
  const found = offered.filter(({ name }) => name.toLowerCase().includes(wanted))
  const nameOf = (id: string) => options.find(option => option.id === id)?.name ?? (loading ? '…' : (missing ?? id))
  const chosen = value.length > 0 ? (summary ?? value.map(nameOf).join('、')) : ''
  const isAmbiguous =
    doubtful || (value.length > 0 && namesakesIn(options).some(group => group.some(({ id }) => value.includes(id))))
  return (
    <Popover
      onOpenChange={open => {
        setWords('')
        onOpenChange?.(open)
      }}
    >
      <PopoverTrigger
        type="button"
        className={classes('input select-trigger', className)}
        aria-label={chosen ? `${label}：${chosen}` : label}
        data-placeholder={chosen ? undefined : ''}
        disabled={disabled}
      >
        <span className="cut">{chosen || placeholder}</span>
        <ChevronDown className="icon" />
      </PopoverTrigger>
      <PopoverContent align="start" className="checklist" aria-label={label}>
        {(options.length > SHORT || searchHint) && (
          <SearchInput
            aria-label={searchLabel}
            placeholder={searchHint ?? searchLabel}
            value={words}
            onChange={event => setWords(event.target.value)}
          />
        )}
        {clearable && value.length > 0 && (
          <Button variant="link" onClick={() => onChange([])}>
            清空选择
          </Button>
        )}
        {loading && <p role="status">正在加载…</p>}
        {!loading && error && (
          <p className="trouble" role="alert">
            {error}
          </p>
        )}
        {notice}
        <div className="options" hidden={loading || Boolean(error || notice)}>
          {found.map(option => {
            const checked = value.includes(option.id)
            return (
              <Checkbox
                key={option.id}
                className="row"
                label={option.label ?? option.name}
                checked={checked}
                disabled={!checked && value.length >= most}
                onChange={() => onChange(checked ? value.filter(id => id !== option.id) : [...value, option.id])}
              />
            )
          })}
          {found.length === 0 && <p className="quiet">{empty}</p>}
        </div>
        {isAmbiguous && <p className="small quiet">{NAMESAKE_NOTE}</p>}
      </PopoverContent>
    </Popover>
  )
}
