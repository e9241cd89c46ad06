/*
 * Edits working hours as a list of weekdays that open to show their periods, each with a picker
 * for start and end. The schedule isn't held in state here: every edit builds a new one for
 * `onChange`, and the `schedule` that comes back is what gets shown. A choice in a `Column` passes
 * through `choose` and `put` of the picker to `put` of the schedule, which replaces the whole day.
 * The picker remembers just whether it is open and which value to go back to.
 */
import { ChevronDown, Plus, Trash2 } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import type { StaffPeriod, StaffScheduleDay } from '#common/staff/records.ts'
import {
  Button,
  DialogFooter,
  oneStop,
  Popover,
  PopoverContent,
  PopoverTrigger,
  RemoveTool,
} from '#ui/kit/parts/index.ts'
import { STAFF_WEEKDAY_LABELS } from './places.ts'

type WeeklyScheduleProps = {
  schedule: readonly StaffScheduleDay[]
  onChange(schedule: StaffScheduleDay[]): void
}

/** Working hours by weekday. Only one day is expanded at a time. */
export function WeeklySchedule({ schedule, onChange }: WeeklyScheduleProps) {
  // Shared as the `name` of all the `details`, so the browser closes the open day when another
  // opens. A generated id keeps two schedules on one page apart.
  const group = useId()
  // Drops the day's old entry, appends the new one and sorts: with days 1, 3 and 5, a change to 3
  // gives 1, 5, 3 and then 1, 3, 5. The sort works on a fresh array, so the prop stays untouched.
  // Removing a day's last period leaves its entry with an empty list.
  const put = (day: number, periods: StaffPeriod[]) =>
    onChange([...schedule.filter(each => each.day !== day), { day, periods }].sort((one, other) => one.day - other.day))
  return (
    // biome-ignore lint/a11y/useSemanticElements: headings that open, not a set of fields
    <div role="group" aria-label="自定义接待" className="staff-week">
      {STAFF_WEEKDAY_LABELS.map((label, index) => {
        // Stored days count from 1, labels from 0. A day without an entry is shown with no
        // periods.
        const day = index + 1
        const periods = schedule.find(each => each.day === day)?.periods ?? []
        // A period that lacks its start or end stays out of the summary, but is still listed
        // below.
        const times = periods.filter(({ start, end }) => start && end).map(({ start, end }) => `${start}–${end}`)
        return (
          <details key={label} name={group} className="more">
            <summary>
              {label}
              <span className="quiet cut">{times.join('、')}</span>
              <ChevronDown className="icon push" />
            </summary>
            <div className="stack">
              {periods.map((period, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a period is its place
                <div key={at} className="beside">
                  <TimeRangePicker value={period} onChange={next => put(day, periods.with(at, next))} />
                  <RemoveTool label="删除时间段" onClick={() => put(day, periods.toSpliced(at, 1))}>
                    <Trash2 className="icon" />
                  </RemoveTool>
                </div>
              ))}
              <Button variant="link" className="start" onClick={() => put(day, [...periods, { start: '', end: '' }])}>
                <Plus className="icon" />
                添加时间段
              </Button>
            </div>
          </details>
        )
      })}
    </div>
  )
}

/**
 * Two digits each, as in the times: `numbers(24)` runs from 00 to 23. The chosen option is found
 * by comparing these strings.
 */
const numbers = (count: number) => Array.from({ length: count }, (_, value) => String(value).padStart(2, '0'))
const hours = numbers(24)
const minutes = numbers(60)

/**
 * The order is fixed: a column's index here is also its index in `times`, and `put` reads the four
 * places in the same order.
 */
const columns = [
  ['开始小时', hours],
  ['开始分钟', minutes],
  ['结束小时', hours],
  ['结束分钟', minutes],
] as const

type TimeRangePickerProps = { value: StaffPeriod; onChange(value: StaffPeriod): void }

/** Selects the start and the end of a period. Each choice counts at once; "取消" and Escape take them back. */
export function TimeRangePicker({ value, onChange }: TimeRangePickerProps) {
  const [isOpen, setIsOpen] = useState(false)
  /** The value before the first choice since the opening. Without a choice there is nothing to take back. */
  const [before, setBefore] = useState<StaffPeriod | null>(null)
  const { start, end } = value
  const names = [start || '开始时间', end || '结束时间']
  // 09:30 and 18:00 become 09, 30, 18, 00. A time that is empty or not in this form counts as
  // 00:00, so every column gets a value to mark.
  const times = [start, end].flatMap(time => (/^\d\d:\d\d$/.test(time) ? time : '00:00').split(':'))

  function put([startHour, startMinute, endHour, endMinute]: readonly string[]) {
    onChange({ start: `${startHour}:${startMinute}`, end: `${endHour}:${endMinute}` })
  }
  // Forgets `before` on opening and on closing, so a close that doesn't go through `cancel` keeps
  // what was chosen.
  function show(next: boolean) {
    setIsOpen(next)
    setBefore(null)
  }
  // Keeps the earliest value: after a start of 09:00 is changed to 10:00 and then 11:00, `cancel`
  // returns to 09:00. The other columns are sent along, so choosing start hour 09 in an empty
  // period gives 09:00 to 00:00.
  function choose(column: number, next: string) {
    setBefore(before ?? value)
    put(times.with(column, next))
  }
  function cancel() {
    if (before) onChange(before)
    show(false)
  }
  // Sends the times even if nothing was chosen: confirming an empty period sets both ends to the
  // 00:00 that the columns show.
  function confirm() {
    put(times)
    show(false)
  }
  return (
    <Popover open={isOpen} onOpenChange={show}>
      <PopoverTrigger asChild>
        <Button
          variant="outline"
          className="staff-period"
          aria-label={`时间段 ${names.join(' 至 ')}`}
          data-placeholder={start || end ? undefined : ''}
        >
          {names.join(' – ')}
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" aria-label="选择时间段" onEscapeKeyDown={cancel}>
        <div className="staff-times">
          {columns.map(([label, options], column) => (
            <Column
              key={label}
              label={label}
              options={options}
              value={times[column]}
              onChange={next => choose(column, next)}
            />
          ))}
        </div>
        <DialogFooter>
          <Button variant="ghost" onClick={cancel}>
            取消
          </Button>
          <Button onClick={confirm}>确认</Button>
        </DialogFooter>
      </PopoverContent>
    </Popover>
  )
}

type ColumnProps = {
  label: string
  options: readonly string[]
  value: string | undefined
  onChange(value: string): void
}

function Column({ label, options, value, onChange }: ColumnProps) {
  const column = useRef<HTMLDivElement>(null)
  // Scrolls to the selected time when the picker opens.
  useEffect(() => {
    const chosen = column.current?.querySelector<HTMLElement>('[aria-pressed="true"]')
    // Leaves room for two options above the chosen one: at a height of 30 and an offset of 270,
    // the list scrolls to 210. Near the top the result is negative, which the browser treats as 0.
    if (chosen?.parentElement) chosen.parentElement.scrollTop = chosen.offsetTop - 2 * chosen.offsetHeight
  }, [])
  return (
    <div ref={column}>
      <p className="small quiet">{label}</p>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset doesn't scroll well */}
      <div ref={oneStop} role="group" aria-label={label}>
        {options.map(option => (
          <button
            key={option}
            type="button"
            className="choice"
            aria-pressed={option === value}
            onClick={() => onChange(option)}
          >
            {option}
          </button>
        ))}
      </div>
    </div>
  )
}
