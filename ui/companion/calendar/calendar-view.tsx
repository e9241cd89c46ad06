/*
 * Draws the content calendar from the page's shared state: a title for the date range, controls to
 * move it, a filter by topic state, and either a month grid or day columns. The view keeps no
 * state of its own. Its handlers write to the store through `set`, and the selectors then bring
 * the new values back into the rendering. Topics are filtered and grouped once into `byDay`, a
 * lookup by day that both layouts receive.
 */
import { ChevronLeft, ChevronRight, ListChecks, Plus, Sparkles } from 'lucide-react'
import { useCallback, useMemo } from 'react'
import type { CompanionTopic } from '#common/companion/state.ts'
import { findTarget } from '#common/companion/targets.ts'
import { Button, Checkbox, EmptyFace, PageHead, Segments, Tool } from '#ui/kit/parts/index.ts'
import { useCompanion, useCompanionPage } from '../page/context.ts'
import { daysShown, noonDate, rangeTitle, type Span, shiftAnchor, today } from '../page/days.ts'
import { MonthCalendar, WEEKDAYS } from './month-calendar.tsx'
import { stateName, TOPIC_STATES, type TopicsOfDay, topicsByDay } from './topics-by-day.ts'
import './calendar.css'

const spans: readonly { value: Span; label: string }[] = [
  { value: 'day', label: '日' },
  { value: 'week', label: '周' },
  { value: 'month', label: '月' },
]

/** "内容日历": the planned topics by day, week or month. */
export function CalendarView() {
  const { set, store, openTopic } = useCompanionPage()
  const span = useCompanion(state => state.span)
  const anchor = useCompanion(state => state.anchor)
  const currentDay = useCompanion(state => state.today)
  const shownStates = useCompanion(state => state.shownStates)
  const topics = useCompanion(({ companion }) => companion.topics)
  // `byDay` is a function from a day to its topics. It depends on neither anchor nor span, so
  // moving through the calendar doesn't group the topics again.
  const byDay = useMemo(() => topicsByDay(topics, shownStates), [topics, shownStates])

  // Reads the anchor from the store at the time of the click, not from the last rendering, so that
  // a further step starts from the latest date. The span decides how far one step goes.
  const move = (steps: number) => set({ anchor: shiftAnchor(store.read().anchor, span, steps) })
  // Sets both fields in one call, so the chosen day opens in the day view without first showing
  // the old span around it. The callback keeps its identity as long as `set` does.
  const pickDay = useCallback((day: string) => set({ anchor: day, span: 'day' }), [set])
  // Starts a manual draft with no title, no targets and no id. The heading's button passes the
  // anchor as its date, the button in a column passes that column's day. Clearing `error` keeps an
  // earlier message away from the new draft.
  const add = (date: string) => set({ edited: { title: '', date, targets: [], source: 'manual' }, error: '' })
  return (
    <section className="companion-calendar">
      <PageHead title={rangeTitle(anchor, span)} actions={<Actions onAdd={() => add(anchor)} />}>
        <div className="beside moves">
          <Tool label="上一个时间范围" onClick={() => move(-1)}>
            <ChevronLeft className="icon" />
          </Tool>
          <Tool label="下一个时间范围" onClick={() => move(1)}>
            <ChevronRight className="icon" />
          </Tool>
          <Button variant="outline" size="sm" onClick={() => set({ anchor: today() })}>
            今天
          </Button>
        </div>
        <Segments<Span> label="视图" value={span} options={spans} onChange={next => set({ span: next })} />
      </PageHead>
      <div className="beside states">
        <p className="quiet">把值得做的内容，一天一天排好。</p>
        {TOPIC_STATES.map(({ id, name }) => (
          <Checkbox
            key={id}
            label={
              <span className="mark" data-state={id}>
                {name}
              </span>
            }
            checked={shownStates.includes(id)}
            onChange={isShown =>
              set({ shownStates: isShown ? [...shownStates, id] : shownStates.filter(each => each !== id) })
            }
          />
        ))}
      </div>
      <div className="sheet">
        {span === 'month' ? (
          <MonthCalendar anchor={anchor} today={currentDay} topics={byDay} onOpen={openTopic} onPickDay={pickDay} />
        ) : (
          <DayColumns days={daysShown(anchor, span)} today={currentDay} topics={byDay} onOpen={openTopic} onAdd={add} />
        )}
        {span === 'month' && topics.length === 0 && (
          <EmptyFace title="日历还是空的" text="让 AI 一次想好 10 条，或者把自己的想法记下来。" />
        )}
      </div>
    </section>
  )
}

/**
 * Takes only `onAdd` from the view, since that needs the anchor; the planner and the managing flag
 * come from the page's context. Opening the management dialog clears `error`, which the dialog
 * would otherwise show as its own failure.
 */
function Actions({ onAdd }: { onAdd(): void }) {
  const { set, planner } = useCompanionPage()
  return (
    <>
      <Button variant="outline" size="sm" onClick={onAdd}>
        <Plus className="icon" />
        手动添加
      </Button>
      <Button size="sm" onClick={planner.open}>
        <Sparkles className="icon" />
        AI 选题
      </Button>
      <Tool label="管理选题" onClick={() => set({ managing: true, error: '' })}>
        <ListChecks className="icon" />
      </Tool>
    </>
  )
}

/**
 * Days are strings that compare equal to `today` and carry the day of the month from index 8, as
 * in "2024-05-07", where `slice(8)` gives "07" and `Number` makes it 7. Exactly one entry in
 * `days` switches to the detailed layout.
 */
type DayColumnsProps = {
  days: readonly string[]
  today: string
  topics: TopicsOfDay
  onOpen(topic: CompanionTopic): void
  onAdd(day: string): void
}

/**
 * `getDay` counts from Sunday as 0, while this index starts on Monday: Monday gives (1 + 6) % 7 =
 * 0 and Sunday (0 + 6) % 7 = 6. `WEEKDAYS` must therefore keep Monday first.
 */
const weekday = (day: string) => WEEKDAYS[(noonDate(day).getDay() + 6) % 7]

/** The columns of a week, or a single day with more details for each topic. */
const DayColumns = ({ days, today, topics, onOpen, onAdd }: DayColumnsProps) => (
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
