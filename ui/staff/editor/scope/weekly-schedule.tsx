/*
 * Edits the periods of each weekday as a list of collapsible days. Nothing is kept locally: each
 * edit builds a new schedule and passes it to onChange, and the result is shown once the parent
 * hands it back. Days without an entry still appear, with no periods.
 */
import { ChevronDown, Plus, Trash2 } from 'lucide-react'
import { useId } from 'react'
import type { StaffPeriod, StaffScheduleDay } from '#common/staff/records.ts'
import { Button, RemoveTool } from '#ui/kit/parts/index.ts'
import { STAFF_WEEKDAY_LABELS } from '../places.ts'
import { TimeRangePicker } from './time-range-picker.tsx'

type WeeklyScheduleProps = {
  schedule: readonly StaffScheduleDay[]
  onChange(schedule: StaffScheduleDay[]): void
}

/** When somebody is there, day by day; one day is open at a time. */
export function WeeklySchedule({ schedule, onChange }: WeeklyScheduleProps) {
  // Browsers keep only one details element open among those with the same name. The generated name
  // keeps two schedules on one page from closing each other's days.
  const group = useId()
  // Replaces the entry of one day and sorts by day. With days 1 and 3 stored, adding day 2 gives
  // 1, 3, 2 and then 1, 2, 3. The sort works on the new array, so the prop isn't changed. Removing
  // the last period leaves the day with an empty list.
  const put = (day: number, periods: StaffPeriod[]) =>
    onChange([...schedule.filter(each => each.day !== day), { day, periods }].sort((one, other) => one.day - other.day))
  return (
    // biome-ignore lint/a11y/useSemanticElements: headings that open, not a set of fields
    <div role="group" aria-label="自定义接待" className="staff-week">
      {STAFF_WEEKDAY_LABELS.map((label, index) => {
        // Stored days count from 1, so Monday is 1 and Sunday is 7.
        const day = index + 1
        const periods = schedule.find(each => each.day === day)?.periods ?? []
        // Only for the summary line. A period just added has an empty start and end, so it is left
        // out here, though it is already in the schedule passed to onChange.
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
