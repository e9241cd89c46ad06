/*
 * Turns the flat list of topics into a lookup from a day to its topics, and names the states that
 * a topic can have. The filter by schedule and state runs once, while grouping; the returned
 * function then only reads the finished map.
 */
import { type CompanionTopic, topicState } from '#common/companion/state.ts'
import type { TopicStatus } from '#common/companion/topics.ts'

/** A topic with its state, as the calendar shows it. */
export type DayTopic = { topic: CompanionTopic; state: TopicStatus }

export const TOPIC_STATES: readonly { id: TopicStatus; name: string }[] = [
  { id: 'idea', name: '选题' },
  { id: 'generated', name: '已生成' },
  { id: 'published', name: '已发布' },
]
export const stateName = (state: TopicStatus) => TOPIC_STATES.find(({ id }) => id === state)?.name ?? ''

/**
 * One shared array for empty days, so that a memoised day gets the same reference on each render
 * and can be skipped.
 */
const none: readonly DayTopic[] = []

/** Groups the scheduled topics by day, in stored order. */
export function topicsByDay(topics: readonly CompanionTopic[], shown: readonly TopicStatus[]) {
  const days = new Map<string, DayTopic[]>()
  for (const topic of topics) {
    const state = topicState(topic)
    if (!topic.scheduled || !shown.includes(state)) continue
    const day = days.get(topic.date)
    if (day) day.push({ topic, state })
    else days.set(topic.date, [{ topic, state }])
  }
  return (day: string) => days.get(day) ?? none
}
export type TopicsOfDay = ReturnType<typeof topicsByDay>
