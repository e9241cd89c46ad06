/*
 * Shows a weekly schedule as one foldable section per weekday, where periods can be added, changed
 * and removed. The periods lie in one flat array for the whole week; each section filters out its
 * own and reports every edit as a new complete array through `onChange`. Clock texts and seconds
 * are converted by the helpers in `week.ts`.
 */
import { ChevronDown, Plus, X } from 'lucide-react'
import { Fragment } from 'react'
import type { AutomationPeriod } from '#common/channels/flows/records.ts'
import { automationLimits, WEEKDAY_LABELS } from '#common/channels/flows/vocabularies.ts'
import { Button, Input, RemoveTool } from '#ui/kit/parts/index.ts'
import { formatClockSeconds, newPeriod, parseClockSeconds } from './week.ts'

type WeekScheduleProps = {
  /**
   * Never changed in place: `with`, `toSpliced` and the spread each build a copy, so the parent
   * can tell old and new apart by identity.
   */
  schedule: readonly AutomationPeriod[]
  onChange(schedule: AutomationPeriod[]): void
}

/**
 * The keys name the members of a period, so one input serves both: changing `end` replaces only
 * that member and keeps `day` and `start`.
 */
const ends = [
  ['start', '开始时间'],
  ['end', '结束时间'],
] as const

/** The times of each weekday, folded until they are wanted. */
export const WeekSchedule = ({ schedule, onChange }: WeekScheduleProps) =>
  WEEKDAY_LABELS.map((weekday, day) => {
    // `day` is the position of the label and has to match `period.day`. The index is taken before
    // filtering: if days 2, 5, 2 are stored, the second period of day 2 is edited at index 2, not
    // 1. New periods go to the end of the array, and a day lists its periods in array order, not
    // by time.
    const periods = schedule.flatMap((period, index) => (period.day === day ? { period, index } : []))
    return (
      <details key={weekday} className="more scope-day">
        <summary>
          {weekday}
          {periods.length > 0 && (
            <span className="small quiet" aria-hidden="true">
              {periods
                .map(({ period }) => `${formatClockSeconds(period.start)}–${formatClockSeconds(period.end)}`)
                .join('、')}
            </span>
          )}
          <ChevronDown className="icon push" />
        </summary>
        <div className="stack">
          {periods.map(({ period, index }, place) => (
            <div key={index} className="beside">
              {ends.map(([end, label]) => (
                <Fragment key={end}>
                  {end === 'end' && '-'}
                  <Input
                    type="time"
                    aria-label={`${weekday}${label} ${place + 1}`}
                    value={formatClockSeconds(period[end])}
                    onChange={({ target }) =>
                      onChange(schedule.with(index, { ...period, [end]: parseClockSeconds(target.value) }))
                    }
                  />
                </Fragment>
              ))}
              <RemoveTool
                label={`删除${weekday}时间段 ${place + 1}`}
                onClick={() => onChange(schedule.toSpliced(index, 1))}
              >
                <X className="icon" />
              </RemoveTool>
            </div>
          ))}
          <Button
            variant="link"
            className="start"
            disabled={periods.length >= automationLimits.periodsADay}
            onClick={() => onChange([...schedule, newPeriod(day)])}
          >
            <Plus className="icon" />
            添加时间段
          </Button>
        </div>
      </details>
    )
  })
