/*
 * Shows the creation targets as a group of checkboxes, each with an icon, and reports every change
 * as a complete new selection. The picker holds no state: the parent owns the selection and must
 * pass the new value back for a tick to appear. The compact form shows short names and moves the
 * full name into a tooltip.
 */
import { Check, Clapperboard, Columns2, type LucideIcon, NotebookText, Pencil, Store, User } from 'lucide-react'
import { CREATION_TARGETS, type CreationTargetId } from '#common/companion/targets.ts'
import './topics.css'

type CreationTypePickerProps = {
  value?: readonly CreationTargetId[]
  onChange(value: CreationTargetId[]): void
  compact?: boolean
  /**
   * Names the group and also begins the accessible label of each checkbox in it.
   */
  labelPrefix?: string
  disabled?: boolean
}

/** Selects the kinds of content to make from a topic. */
export function CreationTypePicker(props: CreationTypePickerProps) {
  const { value = [], onChange, compact = false, labelPrefix = '创作类型', disabled = false } = props
  // Builds a new array and leaves the old one untouched. A newly ticked id goes to the end: from
  // `digital, copy`, unticking and reticking `digital` gives `copy, digital`.
  const toggle = (id: CreationTargetId) =>
    onChange(value.includes(id) ? value.filter(each => each !== id) : [...value, id])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid with a hidden legend
    <div className="creation-types" data-compact={compact || undefined} role="group" aria-label={labelPrefix}>
      {CREATION_TARGETS.map(({ id, name, short, detail, planned }) => (
        <label key={id} className="creation-type" title={compact ? name : undefined}>
          <input
            type="checkbox"
            aria-label={`${labelPrefix}：${name}`}
            checked={value.includes(id)}
            disabled={disabled}
            onChange={() => toggle(id)}
          />
          <TargetIcon type={id} size={compact ? 14 : 20} />
          <span className="words">
            {compact ? short : <b>{name}</b>}
            {!compact && <small className="quiet">{planned ? '模块规划中' : detail}</small>}
          </span>
          <Check className="icon tick" />
        </label>
      ))}
    </div>
  )
}

/**
 * The second half of the type demands an icon for each known target; the first half lets any
 * string be looked up, with a result that may be undefined.
 */
const icons: Partial<Record<string, LucideIcon>> & Record<CreationTargetId, LucideIcon> = {
  wechat: NotebookText,
  xiaohongshu: Columns2,
  digital: User,
  creative: Clapperboard,
  store: Store,
  copy: Pencil,
}

export function TargetIcon({ type, size = 20 }: { type: string; size?: number }) {
  // A type without an entry in the table gets the pencil, the same icon as `copy`.
  const Icon = icons[type] ?? Pencil
  return <Icon className="icon" style={{ width: size, height: size }} aria-hidden="true" />
}
