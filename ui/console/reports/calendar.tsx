import { DayPicker } from 'react-day-picker'
import { zhCN } from 'react-day-picker/locale'
import 'react-day-picker/style.css'
import type { DateRange } from './rules.ts'

type RangeCalendarProps = { value: DateRange; start: Date; onPress(day: Date): void }

/** Two months, of which the user clicks single days; the caller turns them into a range. */
export const RangeCalendar = ({ value, start, onPress }: RangeCalendarProps) => (
  <DayPicker
    className="calendar"
    mode="range"
    locale={zhCN}
    numberOfMonths={2}
    defaultMonth={start}
    selected={value}
    disabled={{ after: new Date() }}
    onSelect={(_, day) => onPress(day)}
  />
)
