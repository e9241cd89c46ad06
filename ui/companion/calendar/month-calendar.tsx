import { memo, useDeferredValue, useLayoutEffect, useMemo, useRef } from 'react'
import type { CompanionTopic } from '#common/companion/state.ts'
import { monthGrid } from '../page/days.ts'
import { type DayTopic, stateName, type TopicsOfDay } from './topics-by-day.ts'

export const WEEKDAYS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']

/** The number of topics that fit into a day without scrolling. */
const FITTING = 4

type MonthCalendarProps = {
  anchor: string
  today: string
  topics: TopicsOfDay
  onOpen(topic: CompanionTopic): void
  onPickDay(day: string): void
}

/** A month in whole weeks. */
export function MonthCalendar({ anchor, today, topics, onOpen, onPickDay }: MonthCalendarProps) {
  const month = anchor.slice(0, 7)
  const days = useMemo(() => monthGrid(`${month}-01`), [month])
  const scrolled = useRef(new Set<EventTarget>())
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the month changes
  useLayoutEffect(() => {
    for (const list of scrolled.current) if (list instanceof Element) list.scrollTop = 0
    scrolled.current.clear()
  }, [month])
  return (
    <div className="month">
      <div className="weekdays">
        {WEEKDAYS.map(name => (
          <span key={name}>{name}</span>
        ))}
      </div>
      <div className="days" onScrollCapture={({ target }) => scrolled.current.add(target)}>
        {days.map((day, place) => (
          <Day
            // biome-ignore lint/suspicious/noArrayIndexKey: reuses the elements when the month changes
            key={place}
            day={day}
            isToday={day === today}
            isOutside={!day.startsWith(month)}
            topics={topics(day)}
            onOpen={onOpen}
            onPickDay={onPickDay}
          />
        ))}
      </div>
    </div>
  )
}

/** A list that scrolls is focusable, so that it can be scrolled with the keyboard. */
const listProps = (day: string, length: number) => ({
  'aria-label': `${day} 的内容`,
  ...(length > FITTING ? { role: 'region', tabIndex: 0 } : { role: 'group' }),
})

type DayProps = Pick<MonthCalendarProps, 'onOpen' | 'onPickDay'> & {
  day: string
  isToday: boolean
  isOutside: boolean
  topics: readonly DayTopic[]
}

const Day = memo(({ day, isToday, isOutside, topics, onOpen, onPickDay }: DayProps) => {
  // Renders the visible topics of all days first; those that need scrolling follow in a deferred render.
  const isSettled = useDeferredValue(day, '') === day
  const drawn = isSettled ? topics : topics.slice(0, FITTING)
  return (
    <section data-outside={isOutside || undefined}>
      <button
        type="button"
        className="date"
        aria-label={`查看日期 ${day}`}
        aria-current={isToday ? 'date' : undefined}
        onClick={() => onPickDay(day)}
      >
        {Number(day.slice(8))}
      </button>
      {topics.length > 0 && (
        <div {...listProps(day, topics.length)}>
          {drawn.map(({ topic, state }, place) => (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: as above
              key={place}
              type="button"
              className="calendar-topic"
              data-state={state}
              title={`${stateName(state)} · ${topic.title}`}
              aria-label={`查看选题：${topic.title}`}
              onClick={() => onOpen(topic)}
            >
              {topic.title}
            </button>
          ))}
        </div>
      )}
    </section>
  )
})
