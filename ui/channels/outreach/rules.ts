import {
  type AutoReachPlan,
  MASS_CONDITION_FIELDS,
  type MassAudience,
  type MassSendTask,
  type OutreachEstimate,
  type OutreachResources,
  reachRecommendedScript,
} from '#common/channels/outreach.ts'
import { searchedText } from '#common/checks.ts'

type Accounts = readonly { id: string }[]

/** Why nothing can be sent from the chosen accounts, or an empty text. Some of them may have been deleted since. */
export const accountTrouble = (chosen: readonly string[], accounts: Accounts): string =>
  accounts.some(({ id }) => chosen.includes(id)) ? '' : '请选择渠道账号'

/** The reason why a plan or a task can't be sent yet, or an empty text. Checked in the order of the form. */

export function planTrouble(
  { name, plan, withCard }: { name: string; plan: AutoReachPlan; withCard: boolean },
  accounts: Accounts,
): string {
  if (!name.trim()) return '请输入计划名称'
  const trouble = accountTrouble([plan.channel_id], accounts)
  if (trouble) return trouble
  if (!plan.content.trim()) return '请输入消息内容'
  return withCard && !plan.card_id ? '请选择抖音预约卡' : ''
}

/** Changes a plan. An unchanged recommended text is replaced by the one for the new type and audience. */
export function changedPlan(plan: AutoReachPlan, part: Partial<AutoReachPlan>): AutoReachPlan {
  const next = { ...plan, ...part }
  const follows = part.content === undefined && plan.content === reachRecommendedScript(plan)
  return follows ? { ...next, content: reachRecommendedScript(next) } : next
}

export function taskTrouble(
  name: string,
  task: MassSendTask,
  { accounts, estimate }: { accounts: Accounts; estimate: OutreachEstimate | null },
): string {
  if (!name.trim()) return '请输入任务名称'
  const trouble = accountTrouble(task.channel_ids, accounts)
  if (trouble) return trouble
  if (task.selection === 'specific' && task.customer_ids.length === 0) return '请选择发送顾客'
  const unwritten = unwrittenCondition(task)
  if (unwritten) return `“${unwritten}”条件还没有填写，请填写或删除这个条件`
  if (!task.text.trim() && task.media_ids.length === 0) return '请添加消息内容或素材'
  return estimate?.sendable_count === 0 ? '预计可发送人数为0，无法保存' : ''
}

/** The name of a condition that has no words yet: a name "不包含" nothing would let everybody through. */
function unwrittenCondition({ selection, conditions }: MassAudience): string | undefined {
  if (selection === 'specific') return
  const found = conditions.find(({ field, value }) => field === 'name' && !searchedText(String(value ?? '')))
  return found && MASS_CONDITION_FIELDS[found.field]
}

const tagLists: Readonly<Record<string, 'tag' | 'wecom_tag'>> = { customer_tag: 'tag', wecom_tag: 'wecom_tag' }

/** The conditions on tags that decide who gets a task, with the list that their tags must be in. */
const tagConditions = ({ selection, conditions }: MassAudience) =>
  selection === 'specific'
    ? []
    : conditions.flatMap(({ field, value }) => {
        const list = tagLists[field]
        return list ? [{ name: MASS_CONDITION_FIELDS[field], list, ids: Array.isArray(value) ? value : [] }] : []
      })

export const hasTags = (audience: MassAudience): boolean => tagConditions(audience).length > 0

/**
 * Why a task can't be sent with these tags: a condition on a deleted tag, or on none, lets through whom it should leave
 * out.
 */
export function tagTrouble(audience: MassAudience, resources: OutreachResources): string {
  for (const { name, list, ids } of tagConditions(audience)) {
    if (ids.length === 0) return `“${name}”条件还没有选标签，请选择标签或删除这个条件`
    if (!ids.every(id => resources[list].some(tag => tag.id === id)))
      return `“${name}”条件里有标签已失效，请换掉它或删除这个条件`
  }
  return ''
}

/** Who gets the task, for the question before sending. */
export function recipientsOf({ selection, customer_ids }: MassAudience, estimate: OutreachEstimate | null): string {
  const count = estimate?.sendable_count ?? (selection === 'specific' ? customer_ids.length : undefined)
  return count === undefined ? '所有符合条件的顾客' : `所选的 ${count} 位顾客`
}
