import './editing.css'
import { Plus } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { Customer, CustomerFieldDefinition } from '#common/console/customers.ts'
import {
  Button,
  Menu,
  MenuCheckItem,
  MenuContent,
  MenuItem,
  MenuSeparator,
  MenuTrigger,
  onEnter,
  Textarea,
} from '#ui/kit/parts/index.ts'
import { offerText } from '#ui/kit/session/left-texts.ts'
import { newRequestKey } from '../../shared/requests/request.ts'
import { CheckNotice, UnsavedNotice } from './check-notice.tsx'
import { type Change, type CustomerWidgetProps, useCustomerWrite, widgetKey } from './use-customer-write.ts'
import {
  chosenAgain,
  type FieldValue,
  fieldValue,
  filledIn,
  isChoice,
  isContact,
  keyOf,
  listOf,
  typedValue,
  visibleTo,
  wordsOf,
} from './values.ts'

type CustomerFieldEditorProps = CustomerWidgetProps & {
  definitions: readonly CustomerFieldDefinition[]
  /** Shows fields without a value, too. */
  showAll?: boolean
  allowAdd?: boolean
}

/** The customer's fields, each of which is edited in place. */
export const CustomerFieldEditor = (props: CustomerFieldEditorProps) => <Editor key={widgetKey(props)} {...props} />

/** `name` is the field's name, and `base` the customer's record when the editing began. */
type Editing = { id: string; key: string; name: string; row: number; text: string; base: Customer }
type Fields = { fields: Record<string, FieldValue> }

const fieldChange = (
  id: string,
  { name, data }: CustomerFieldDefinition,
  text: string,
  valueFor: (customer: Customer) => FieldValue | null,
): Change<Fields> => ({
  id,
  part: data.key ?? '',
  what: `${name} ${text || '清除'}`,
  of(customer) {
    const value = valueFor(customer)
    return value === null ? null : { fields: { [data.key ?? '']: value } }
  },
})

function Editor({ definitions, showAll = false, allowAdd = true, ...props }: CustomerFieldEditorProps) {
  const { customer } = props
  /** Fields without a value that the user has added. */
  const [added, setAdded] = useState<string[]>([])
  const [editing, setEditing] = useState<Editing | null>(null)
  const chosen = useRef<CustomerFieldDefinition>(null)
  const { locked, unclear, busy, ...write } = useCustomerWrite(props, 'fields', { rule: 'with conflict' })

  const known = visibleTo(customer, definitions)
  // Not as soon as a value is saved: the customer here may be the old one for another moment, and the row would flicker.
  const filled = known.filter(definition => filledIn(customer, definition)).map(keyOf)
  if (added.some(key => filled.includes(key))) setAdded(added.filter(key => !filled.includes(key)))
  const isShown = (definition: CustomerFieldDefinition) =>
    showAll || [...filled, ...added, editing?.key].includes(keyOf(definition))
  // The value may yet be stored while it is being saved.
  const isGone = editing !== null && !busy && !known.some(definition => keyOf(definition) === editing.key)
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when a colleague has deleted or hidden the field
  useEffect(() => {
    if (!isGone || !editing) return
    const { key, name, row, text, base } = editing
    if (text.trim() && typedValue(base, key, row, text) !== null)
      offerText(text, `“${name}”已不在顾客资料里，刚写的内容没有保存`)
    write.drop(editing)
    setEditing(null)
  }, [isGone])

  const addable = known.filter(definition => isContact(keyOf(definition)) || !isShown(definition))

  // A change whose text is still in its input needs no offer to retry.
  const failed = write.unsaved.find(
    ({ id, part }) => id !== editing?.id && known.some(definition => keyOf(definition) === part),
  )

  async function save(change: Change<Fields>, base?: Customer) {
    if (locked || !(await write.save(change, base))) return
    setEditing(null)
  }
  function commit() {
    const definition = definitions.find(each => keyOf(each) === editing?.key)
    if (!editing || !definition || locked) return
    const { id, key, row, text, base } = editing
    const was = fieldValue(base, key)
    const change = fieldChange(id, definition, text, now => typedValue(now, key, row, text, was))
    if (!change.of(customer)) {
      write.drop(change)
      return setEditing(null)
    }
    // Phone numbers and accounts are merged. Other texts that a colleague has changed meanwhile are sent with the old
    // version, so that the cloud refuses them and the user decides.
    const isOvertaken = !isContact(key) && wordsOf(was) !== wordsOf(fieldValue(customer, key))
    void save(change, isOvertaken ? base : customer)
  }
  const start = (definition: CustomerFieldDefinition, row: number, text: string) =>
    setEditing({ id: newRequestKey(), key: keyOf(definition), name: definition.name, row, text, base: customer })
  /** Called when the menu has closed: it would otherwise take the focus back. */
  function startAdded(event: Event) {
    const definition = chosen.current
    chosen.current = null
    if (!definition) return
    const key = keyOf(definition)
    setAdded(keys => [...keys, key])
    if (isChoice(definition)) return
    event.preventDefault()
    start(definition, isContact(key) ? listOf(fieldValue(customer, key)).length : 0, '')
  }

  function rowsOf(definition: CustomerFieldDefinition) {
    const key = keyOf(definition)
    const value = fieldValue(customer, key)
    if (key === 'manual_tag_resource' && listOf(value).length > 0)
      return (
        <Row key={key} label={definition.name}>
          {wordsOf(value)}
        </Row>
      )
    if (isChoice(definition)) {
      const options = definition.data.options ?? []
      // Each choice takes the place of the one before, also of one that couldn't be saved.
      const isOne = definition.data.type === '单选'
      const take = (option: string) =>
        void save(
          fieldChange(isOne ? key : `${key}:${option}`, definition, option, now =>
            chosenAgain(customer, definition, option, now),
          ),
        )
      return (
        <Row key={key} label={definition.name}>
          <Menu>
            {/* Not disabled while a choice is being saved: it keeps the focus. */}
            <MenuTrigger className="field-value" title="点击编辑" disabled={unclear}>
              {wordsOf(value) || <span className="quiet">点击选择</span>}
            </MenuTrigger>
            <MenuContent align="start">
              {options.map(option =>
                definition.data.type === '多选' ? (
                  <MenuCheckItem
                    key={option}
                    checked={Array.isArray(value) && value.includes(option)}
                    disabled={locked}
                    onCheckedChange={() => take(option)}
                  >
                    {option}
                  </MenuCheckItem>
                ) : (
                  <MenuItem key={option} disabled={locked} onSelect={() => take(option)}>
                    {option}
                  </MenuItem>
                ),
              )}
              {options.length === 0 && <MenuItem disabled>暂无数据</MenuItem>}
              {isOne && wordsOf(value) && (
                <>
                  <MenuSeparator />
                  <MenuItem disabled={locked} onSelect={() => take('')}>
                    清除
                  </MenuItem>
                </>
              )}
            </MenuContent>
          </Menu>
        </Row>
      )
    }
    const texts = isContact(key) ? listOf(value) : [wordsOf(value)]
    const isNew = editing?.key === key && editing.row >= texts.length
    return (isNew || texts.length === 0 ? [...texts, ''] : texts).map((text, row) => {
      const label = row ? `${definition.name} ${row + 1}` : definition.name
      const isOpen = editing?.key === key && editing.row === row
      return (
        // biome-ignore lint/suspicious/noArrayIndexKey: two numbers may be equal, so only the position identifies a row
        <Row key={`${key}:${row}`} label={label}>
          <TextRow
            label={label}
            text={text}
            typed={isOpen ? editing.text : null}
            disabled={locked}
            onStart={() => start(definition, row, text)}
            onType={typed => setEditing(now => now && { ...now, text: typed })}
            onLeave={commit}
            onCancel={() => {
              if (editing) write.drop(editing)
              setEditing(null)
            }}
          />
        </Row>
      )
    })
  }

  return (
    <div className="customer-fields" aria-busy={busy || undefined}>
      <dl className="customer-facts">{known.filter(isShown).map(rowsOf)}</dl>
      {unclear && (
        <CheckNotice
          text="资料保存状态已改变，请核对当前值。"
          busy={busy}
          onCheck={async () => {
            if (await write.check()) setEditing(null)
          }}
        />
      )}
      {failed && !unclear && (
        <UnsavedNotice
          what={failed.what}
          busy={busy}
          onSave={() => void save(failed)}
          onDrop={() => write.drop(failed)}
        />
      )}
      {allowAdd && addable.length > 0 && (
        <Menu>
          <MenuTrigger asChild>
            <Button variant="link" disabled={locked}>
              <Plus className="icon" />
              添加更多信息
            </Button>
          </MenuTrigger>
          <MenuContent align="start" onCloseAutoFocus={startAdded}>
            {addable.map(definition => (
              <MenuItem
                key={definition.id}
                onSelect={() => {
                  chosen.current = definition
                }}
              >
                {definition.name}
              </MenuItem>
            ))}
          </MenuContent>
        </Menu>
      )}
    </div>
  )
}

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div>
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
)

type TextRowProps = {
  label: string
  text: string
  /** The text in the input; null while it isn't being edited. */
  typed: string | null
  disabled: boolean
  onStart(): void
  onType(text: string): void
  onLeave(): void
  onCancel(): void
}

/** A text that turns into an input when it is clicked. Blur keeps the input, Escape discards it. */
function TextRow({ label, text, typed, disabled, onStart, onType, onLeave, onCancel }: TextRowProps) {
  const byKeyboard = useRef(false)
  if (typed === null) {
    return (
      <button
        ref={button => {
          if (button && byKeyboard.current) {
            byKeyboard.current = false
            if (document.activeElement === document.body) button.focus()
          }
        }}
        type="button"
        className="field-value"
        title="点击编辑"
        disabled={disabled}
        onClick={onStart}
      >
        {text || '—'}
      </button>
    )
  }
  return (
    <Textarea
      autoFocus
      className="field-box"
      aria-label={`编辑${label}`}
      rows={1}
      maxLength={2000}
      value={typed}
      disabled={disabled}
      onChange={event => onType(event.target.value)}
      onBlur={() => onLeave()}
      onKeyDown={event => {
        if (event.key === 'Escape') {
          event.stopPropagation()
          byKeyboard.current = true
          return onCancel()
        }
        onEnter(() => {
          byKeyboard.current = true
          event.currentTarget.blur()
        })(event)
      }}
    />
  )
}
