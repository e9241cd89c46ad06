/*
 * Shows a date range on a trigger and opens a popover in which the user replaces it. A preset
 * yields a range at once, while calendar clicks go through pickDay until two days make one. The
 * caller owns the finished range; the open flag and a half-made range are state of the component.
 */
import { CalendarDays } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { Button, LoadingFace, Popover, PopoverContent, PopoverTrigger } from '#ui/kit/parts/index.ts'
import { type DateRange, dateText, lastDaysRange, pickDay } from './rules.ts'
import './calendar.css'

/**
 * React's lazy expects a module with a default export, so the named export is wrapped; the
 * calendar is fetched when it is first rendered.
 */
const Calendar = lazy(async () => ({ default: (await import('./calendar.tsx')).RangeCalendar }))

/**
 * Functions rather than fixed ranges, so that "today" is read at the click and not when the module
 * loads.
 */
const presets = [
  ['昨天', () => lastDaysRange(1, 1)],
  ['过去7天', () => lastDaysRange(7)],
  ['过去14天', () => lastDaysRange(14)],
  ['过去一个月', () => lastDaysRange(30)],
] as const

export function RangePicker({ value, onChange }: { value: DateRange; onChange(range: DateRange): void }) {
  const [open, setOpen] = useState(false)
  const [begun, setBegun] = useState<Date | null>(null)
  function choose(range: DateRange) {
    onChange(range)
    setOpen(false)
  }
  function press(day: Date) {
    const next = pickDay(begun, day)
    // After one click begun holds that day; after the second it is null again and next.range is
    // set.
    setBegun(next.begun)
    if (next.range) choose(next.range)
  }
  return (
    <Popover
      open={open}
      onOpenChange={next => {
        // choose closes the popover without clearing begun, so a preset picked after one calendar
        // click leaves that day behind. Clearing here on opening too keeps the next visit from
        // starting half way.
        setBegun(null)
        setOpen(next)
      }}
    >
      <PopoverTrigger type="button" className="input select-trigger">
        <span>
          <span className="quiet">日期范围</span> {dateText(value.from)} - {dateText(value.to)}
        </span>
        <CalendarDays className="icon" />
      </PopoverTrigger>
      <PopoverContent align="start" aria-label="日期范围" className="days">
        <div className="beside">
          {presets.map(([label, range]) => (
            <Button key={label} variant="ghost" size="sm" onClick={() => choose(range())}>
              {label}
            </Button>
          ))}
        </div>
        <Suspense fallback={<LoadingFace />}>
          <Calendar value={begun ? { from: begun, to: begun } : value} start={value.from} onPress={press} />
        </Suspense>
      </PopoverContent>
    </Popover>
  )
}
