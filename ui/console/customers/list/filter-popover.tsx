import { ListFilter } from 'lucide-react'
import { useState } from 'react'
import type { CustomerCondition, CustomerResources } from '#common/console/customers.ts'
import { Button, Popover, PopoverContent, PopoverTrigger, Tool } from '#ui/kit/parts/index.ts'
import { ConditionRows } from '../../shared/condition-rows.tsx'
import { addedCondition, conditionErrors, conditionKind } from './conditions.tsx'

const MOST = 20

export type CustomerFilterPopoverProps = {
  /** Nothing until they have been read. */
  resources: CustomerResources | undefined
  conditions: CustomerCondition[]
  /** How many customers the conditions have left; nothing while none are applied. */
  found: number | undefined
  onChange(conditions: CustomerCondition[]): void
  onApply(): void
  onReset(): void
}

export function CustomerFilterPopover(props: CustomerFilterPopoverProps) {
  const { resources, conditions, found, onChange, onApply, onReset } = props
  const [open, setOpen] = useState(false)
  const [errors, setErrors] = useState<Record<number, string>>({})
  const turn = (next: boolean) => {
    setErrors({})
    setOpen(next)
  }
  function apply() {
    const wrong = conditionErrors(conditions)
    setErrors(wrong)
    if (Object.keys(wrong).length > 0) return
    onApply()
    turn(false)
  }
  return (
    <Popover open={open} onOpenChange={turn}>
      <PopoverTrigger asChild disabled={!resources}>
        <Tool
          className="customer-filter"
          label="过滤选项"
          tip={found === undefined ? undefined : `筛选结果 ${found} 条`}
          data-active={found !== undefined || undefined}
        >
          <ListFilter className="icon" />
          {found !== undefined && <span>{found}</span>}
        </Tool>
      </PopoverTrigger>
      {resources && (
        <PopoverContent className="customer-conditions" align="start" aria-label="顾客筛选">
          <header>
            <h2>顾客筛选</h2>
            <p className="small quiet">符合以下所有条件</p>
          </header>
          <ConditionRows
            conditions={conditions}
            fields={resources.fields}
            kindOf={key =>
              conditionKind(
                resources.fields.find(field => field.key === key),
                resources,
              )
            }
            onChange={next => {
              setErrors({})
              onChange(next as CustomerCondition[])
            }}
            added={addedCondition}
            most={MOST}
            errors={errors}
          />
          <footer className="actions">
            <Button
              variant="outline"
              size="sm"
              onClick={() => {
                setErrors({})
                onReset()
              }}
            >
              重置
            </Button>
            <Button size="sm" onClick={apply}>
              筛选
            </Button>
          </footer>
        </PopoverContent>
      )}
    </Popover>
  )
}
