import './editing.css'
import { Plus } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import type { Customer, CustomerFieldDefinition } from '#common/console/customers.ts'
import { Button, Menu, MenuCheckItem, MenuContent, MenuItem, MenuTrigger } from '#ui/kit/parts/index.ts'
import { CheckNotice } from './check-notice.tsx'
import {
  chosenValue,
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
} from './field-values.ts'
import { TextRow } from './text-row.tsx'
import { type CustomerWidgetProps, useCustomerWrite, widgetKey } from './use-customer-write.ts'

export type CustomerFieldEditorProps = CustomerWidgetProps & {
  definitions: readonly CustomerFieldDefinition[]
  /** Also those without a value. */
  showAll?: boolean
  allowAdd?: boolean
}

/** The customer's name card: every line is changed where it stands. */
export const CustomerFieldEditor = (props: CustomerFieldEditorProps) => <Editor key={widgetKey(props)} {...props} />

/** `base` is the customer as they were when the typing began. */
type Editing = { key: string; row: number; text: string; base: Customer }

function Editor({ definitions, showAll = false, allowAdd = true, ...props }: CustomerFieldEditorProps) {
  const { customer } = props
  const [added, setAdded] = useState<string[]>([])
  const [editing, setEditing] = useState<Editing | null>(null)
  const chosen = useRef<CustomerFieldDefinition>(null)
  const { locked, unclear, busy, ...write } = useCustomerWrite<{ fields: Record<string, FieldValue> }>(
    props,
    'fields',
    { rule: 'with conflict' },
  )

  const known = visibleTo(customer, definitions)
  const isShown = (definition: CustomerFieldDefinition) =>
    showAll || filledIn(customer, definition) || added.includes(keyOf(definition)) || editing?.key === keyOf(definition)
  const addable = known.filter(definition => isContact(keyOf(definition)) || !isShown(definition))

  async function save(key: string, value: FieldValue, base?: Customer) {
    if (locked || !(await write.save({ fields: { [key]: value } }, base))) return
    setEditing(null)
    setAdded(keys => keys.filter(each => each !== key))
  }
  function commit() {
    if (!editing || locked) return
    const { key, row, text, base } = editing
    const was = fieldValue(base, key)
    const value = typedValue(customer, key, row, text, was)
    if (value === null) return setEditing(null)
    // Numbers go together. A text that somebody else has changed meanwhile is for the user to look at.
    const isOvertaken = !isContact(key) && wordsOf(was) !== wordsOf(fieldValue(customer, key))
    void save(key, value, isOvertaken ? base : customer)
  }
  /** Once the menu is gone: it would take the focus back. */
  function startAdded(event: Event) {
    const definition = chosen.current
    chosen.current = null
    if (!definition) return
    const key = keyOf(definition)
    setAdded(keys => [...keys, key])
    if (isChoice(definition)) return
    event.preventDefault()
    setEditing({ key, row: isContact(key) ? listOf(fieldValue(customer, key)).length : 0, text: '', base: customer })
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
      const take = (option: string) => void save(key, chosenValue(customer, definition, option))
      return (
        <Row key={key} label={definition.name}>
          <Menu>
            <MenuTrigger className="field-value" title="点击编辑" disabled={locked}>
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
        // biome-ignore lint/suspicious/noArrayIndexKey: two numbers may be alike, and a row is its place
        <Row key={`${key}:${row}`} label={label}>
          <TextRow
            label={label}
            text={text}
            typed={isOpen ? editing.text : null}
            disabled={locked}
            onStart={() => setEditing({ key, row, text, base: customer })}
            onType={typed => setEditing(now => now && { ...now, text: typed })}
            onLeave={commit}
            onCancel={() => setEditing(null)}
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
