/*
 * Lets the user show, hide and sort the table's columns in a popover. Opening copies the fetched
 * columns into a draft, and switches and dragging change only that draft. Confirming sends it with
 * the version it was taken from and puts the answer into the query cache, where the table finds
 * it. After an unclear outcome the draft is locked, and the button reads the current columns
 * instead of sending again.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Columns3, GripVertical, Lock, X } from 'lucide-react'
import { useState } from 'react'
import type { CustomerColumns } from '#common/console/customers.ts'
import { deepEqual } from '#common/deep-equal.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { Button, Checkbox, Popover, PopoverContent, PopoverTrigger, Tool, useReorder } from '#ui/kit/parts/index.ts'
import { customerRequest } from '../../shared/requests/request.ts'
import { usePendingRequest } from '../../shared/requests/use-pending-request.ts'
import { readColumns } from './columns.tsx'

type Item = CustomerColumns['items'][number]
/**
 * Counts places, not keys: the first three items can be neither moved nor hidden.
 */
const FIXED = 3

type CustomerColumnSettingsProps = {
  /** Undefined until they have been fetched. */
  columns: CustomerColumns | undefined
  disabled: boolean
  queryKey: readonly unknown[]
  nameOf(key: string): string
}

/** Chooses and sorts the columns of the table. */
export function CustomerColumnSettings({ columns, disabled, queryKey, nameOf }: CustomerColumnSettingsProps) {
  const queries = useQueryClient()
  const [open, setOpen] = useState(false)
  const [items, setItems] = useState<Item[]>([])
  // The version that the draft was copied from. It isn't read from `columns` on sending, since a
  // refetch while the popover is open would pair a newer version with an older draft.
  const [version, setVersion] = useState(0)
  const request = usePendingRequest({
    rule: 'with conflict',
    send: (body: CustomerColumns) =>
      customerRequest('PUT', '/customer-columns', {
        items: body.items,
        expected_version: body.version,
      }),
    find: readColumns,
  })
  const { busy, unclear } = request
  // Also true after an unclear outcome: editing and closing wait until the current columns have
  // been read.
  const locked = busy || unclear
  // Worked out from the draft in each render, so it names the same columns only as long as those
  // three stay in front.
  const fixed = new Set(items.slice(0, FIXED).map(({ key }) => key))
  const order = useReorder({
    list: items,
    idOf: ({ key }) => key,
    nameOf: ({ key }) => nameOf(key),
    isFixed: ({ key }) => fixed.has(key),
    onChange: setItems,
    disabled: locked,
  })

  // Replaces the draft and its version together, since sending needs the two to match. The copied
  // items keep the draft apart from the cached answer.
  function take(answer: CustomerColumns) {
    setItems(answer.items.map(item => ({ ...item })))
    setVersion(answer.version)
  }
  function turn(next: boolean) {
    // Blocks closing as well as opening while a request is open or unclear.
    if (locked || !columns) return
    // Each opening starts from the fetched columns, so a draft that was cancelled doesn't come
    // back.
    if (next) take(columns)
    setOpen(next)
  }
  async function press() {
    const outcome = await (unclear ? request.query() : request.send({ items, version }))
    if (outcome.state === 'refused' || outcome.state === 'unclear') return void toast.error(outcome.message)
    if (outcome.state !== 'done') return
    // The table gets the new columns without another fetch.
    queries.setQueryData(queryKey, outcome.value)
    // Still the value from when the button was pressed. After a plain save the popover can close;
    // after a query it stays open, because what was read may differ from the draft.
    if (!unclear) return setOpen(false)
    // The draft gives way to what is stored, and the next save is based on that version.
    take(outcome.value)
    toast.info('已读取当前列配置，请核对')
  }

  return (
    // A click outside must not discard unsaved changes.
    <Popover open={open} onOpenChange={next => (next || deepEqual(items, columns?.items)) && turn(next)}>
      <PopoverTrigger asChild>
        <Button variant="outline" size="sm" disabled={disabled || !columns}>
          <Columns3 className="icon" />
          列设置
        </Button>
      </PopoverTrigger>
      <PopoverContent
        className="column-settings"
        aria-label="自定义列"
        onEscapeKeyDown={event => order.isLifted && event.preventDefault()}
      >
        <header className="beside">
          <h2>自定义列</h2>
          <span className="push" />
          <Tool label="关闭" disabled={locked} onClick={() => turn(false)}>
            <X className="icon" />
          </Tool>
        </header>
        <ul className="scrolls">
          {items.map(item => {
            const name = nameOf(item.key)
            const isFixed = fixed.has(item.key)
            const Mark = isFixed ? Lock : GripVertical
            return (
              <li key={item.key} className="row" {...order.entry(item)}>
                <Mark className="icon" aria-hidden="true" />
                <span className="cut">{name}</span>
                <Checkbox
                  className="push"
                  role="switch"
                  label=""
                  aria-label={`${item.visible ? '隐藏' : '显示'}${name}`}
                  checked={item.visible}
                  disabled={isFixed || locked}
                  onChange={visible => setItems(items.map(each => (each === item ? { ...each, visible } : each)))}
                />
              </li>
            )
          })}
        </ul>
        <p className="only-spoken" role="status">
          {order.status}
        </p>
        {unclear && (
          <p className="small trouble" role="alert">
            提交结果或版本需要核对，请查询当前列配置。
          </p>
        )}
        <footer className="actions">
          <Button variant="outline" size="sm" disabled={locked} onClick={() => turn(false)}>
            取消
          </Button>
          <Button size="sm" busy={busy} onClick={press}>
            {busy ? '处理中…' : unclear ? '查询当前列配置' : '确认'}
          </Button>
        </footer>
      </PopoverContent>
    </Popover>
  )
}
