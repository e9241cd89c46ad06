import type { CompanionTopic } from '#common/companion/state.ts'
import { normalizeTargets } from '#common/companion/topics.ts'

/** A topic being edited. Older ones have a kind or channel instead of targets. */
export type TopicBrief = Partial<CompanionTopic> & { kind?: unknown; channel?: unknown; copyMode?: string }

export const GOALS = ['建立信任', '提升互动', '收藏参考', '到店了解', '看懂服务价值'] as const

export function normalizeTopic(topic: TopicBrief) {
  const isArticle = topic.kind === '公众号' || topic.channel === '公众号'
  return {
    ...topic,
    targets: topic.targets?.length
      ? normalizeTargets(topic.targets)
      : normalizeTargets([isArticle ? 'wechat' : 'digital']),
    angle: topic.angle || '回答客户最关心的具体问题，给出有依据的做法。',
    prompt: topic.prompt || '',
    goal: topic.goal || GOALS[0],
    copyMode: topic.copyMode || 'original',
  }
}

/** The reason why a brief can't be saved, or "". */
export function validateTopicBrief({ title, date, targets }: TopicBrief): string {
  if (!title?.trim()) return '请填写选题标题'
  if (!date || !/^\d{4}-\d{2}-\d{2}$/.test(date)) return '请选择安排日期'
  return normalizeTargets(targets).length === 0 ? '请至少选择一种创作类型' : ''
}

/** The editor's initial values. Unlike `normalizeTopic`, it fills in neither angle nor targets. */
export const draftOf = (initial: TopicBrief, today: string) => ({
  ...normalizeTopic(initial),
  // The title of a reference video can be very long; the calendar takes 300 characters.
  title: (initial.title ?? '').slice(0, 300),
  angle: initial.angle ?? '',
  targets: initial.targets ?? [],
  date: initial.date ?? today,
})
export type TopicDraft = ReturnType<typeof draftOf>
