/*
 * Renders one column for each given day, with its topics as buttons and a button to add another.
 * It holds no state: `topics` is asked for each day's entries, and clicks go back to the caller
 * with the topic or the day. With a single day, `data-single` is set and topics also show their
 * state and targets; otherwise the attribute is absent.
 */
import { Plus } from 'lucide-react'
import type { CompanionTopic } from '#common/companion/state.ts'
import { findTarget } from '#common/companion/targets.ts'
import { Button } from '#ui/kit/parts/index.ts'
import { noonDate } from './days.ts'
import { WEEKDAYS } from './month-calendar.tsx'
import { stateName, type TopicsOfDay } from './topics-by-day.ts'

/**
 * `today` must have the same format as the entries of `days`, since the current column is found by
 * comparing strings.
 */
export type DayColumnsProps = {
  days: readonly string[]
  today: string
  topics: TopicsOfDay
  onOpen(topic: CompanionTopic): void
  onAdd(day: string): void
}

/**
 * Shifts JavaScript's Sunday-first number to a Monday-first index: Wednesday gives (3 + 6) % 7 =
 * 2.
 */
const weekday = (day: string) => WEEKDAYS[(noonDate(day).getDay() + 6) % 7]

/** A week, or a single day with more room for each topic. */
export const DayColumns = ({ days, today, topics, onOpen, onAdd }: DayColumnsProps) => (
  <div className="day-columns" data-single={days.length === 1 || undefined}>
    {days.map(day => (
      <section key={day} aria-label={day}>
        <h2 aria-current={day === today ? 'date' : undefined}>
          <span className="small quiet">{weekday(day)}</span>
          <b className="date">{Number(day.slice(8))}</b>
        </h2>
        <div className="day-topics">
          {topics(day).map(({ topic, state }) => (
            <button
              key={topic.id}
              type="button"
              className="calendar-topic"
              data-state={state}
              title={`${stateName(state)} · ${topic.title}`}
              onClick={() => onOpen(topic)}
            >
              <span>{topic.title}</span>
              {days.length === 1 && (
                <small className="quiet">
                  {stateName(state)} · {topic.targets.map(target => findTarget(target)?.short).join('、')}
                </small>
              )}
            </button>
          ))}
          <Button variant="ghost" size="sm" onClick={() => onAdd(day)}>
            <Plus className="icon" />
            添加选题
          </Button>
        </div>
      </section>
    ))}
  </div>
)
