/*
 * Describes what the inbox list can be narrowed by, and the fixed options offered for it. Groups,
 * channels and colleagues exclude one another: choose() builds a change that resets all of them
 * and then sets the one pressed. The result is a partial filter that the caller merges into the
 * current one, which is how the search text and the fields not named in it survive.
 */
import type { ConversationFilter } from '#common/console/conversations.ts'

export type InboxFilter = {
  group: ConversationFilter
  /** An account of the shop, or a colleague: at most one of them. */
  channel: string
  member: string
  q: string
  spoken: string
  withAi: string
  aiStatus: string
}

export const noFilter: InboxFilter = {
  group: 'all',
  channel: '',
  member: '',
  q: '',
  spoken: '',
  withAi: '',
  aiStatus: '',
}

type Group = readonly [id: ConversationFilter, label: string]

export const CONVERSATION_FILTERS: readonly Group[] = [
  ['all', '全部对话'],
  ['ai', 'AI接管'],
  ['waiting', '待介入'],
  ['unassigned', '未分配'],
  ['unreplied', '未回复'],
]
export const MY_CONVERSATION_FILTERS: readonly Group[] = [
  ['mine', '我接待的'],
  ['my_ai', 'AI接管的'],
  ['my_waiting', '待我介入'],
]

/** What a press on a group, an account or a colleague changes; search and the other choices stay. */
export const choose = (part: Partial<Pick<InboxFilter, 'group' | 'channel' | 'member'>>): Partial<InboxFilter> => ({
  group: 'all',
  channel: '',
  member: '',
  aiStatus: '',
  ...part,
})

/**
 * After choose({ channel: 'c1' }) the group is 'all' again, yet the list shows one channel; the
 * two extra checks keep "all" unmarked then.
 */
export const isMarked = (filter: InboxFilter, group: ConversationFilter): boolean =>
  filter.group === group && !filter.channel && !filter.member

type Choice = {
  label: string
  /**
   * Each name is also a key of InboxFilter, so a picked option's value can be stored under it
   * directly.
   */
  field: 'spoken' | 'withAi' | 'aiStatus'
  options: readonly (readonly [value: string, label: string])[]
}
const spoken: Choice = {
  label: '有无发言',
  field: 'spoken',
  options: [
    ['yes', '有发言'],
    ['no', '无发言'],
  ],
}
const withAi: Choice = {
  label: '有无AI',
  field: 'withAi',
  options: [
    ['yes', '有AI'],
    ['no', '没有AI'],
  ],
}
const aiStatus: Choice = {
  label: 'AI状态',
  field: 'aiStatus',
  options: [
    ['active', '进行中'],
    ['closed', '关闭接待'],
  ],
}
/**
 * Only the 'ai' group offers the AI's state. This fits choose(), which empties aiStatus on each
 * press, so a state picked there isn't carried into a group that has no control for it.
 */
export const choicesFor = ({ group }: InboxFilter): readonly Choice[] => [spoken, group === 'ai' ? aiStatus : withAi]
