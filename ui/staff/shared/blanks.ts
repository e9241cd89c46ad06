import type { StaffData, StaffPeriod } from '#common/staff/records.ts'
import type { SilenceStep, SilenceTarget } from '#common/staff/skills.ts'
import { dismissToast, toast } from '#ui/kit/notices/toasts.ts'

/**
 * Finds the first placeholder of a template, such as 〔律所名称〕, that the merchant hasn't filled in. Official documents
 * write years in the same brackets: 〔2026〕 is no placeholder.
 */
export const blankIn = (text: string): string => /〔(?!\d+〕)[^〔〕]+〕/.exec(text)?.[0] ?? ''

export const isWholePeriod = ({ start, end }: StaffPeriod): boolean => start !== '' && end !== ''

/** Whether a condition with this operator compares the field with a value. */
export const comparesValue = (operator: string): boolean => operator !== 'empty' && operator !== 'not_empty'

const isWholeStep = ({ seconds, mode, text, scripts = [] }: SilenceStep) =>
  seconds !== null && (mode === 'ai' || (mode === 'fixed' ? text : scripts.join('')).trim() !== '')

/** Without conditions a target would mean every customer. */
const isWholeTarget = ({ conditions }: SilenceTarget) =>
  conditions.length > 0 &&
  conditions.every(({ field, operator, value }) => field && (!comparesValue(operator) || value.trim()))

/** What the user is told, and where in the editor he can fill it in. */
export type Unfinished = { text: string; section: '工作范围' | '技能矩阵'; skill?: 'silence' }
const silence = { section: '技能矩阵', skill: 'silence' } as const

/** What is missing in settings that are switched on. The AI would work by them otherwise than the screen says. */
export function unfinishedIn(data: StaffData): Unfinished[] {
  const { hours, schedule, exclusion_filter, silent_followup, skills } = data
  const { targets = [], steps = [] } = (silent_followup ? skills?.silence : undefined) ?? {}
  const messages = [...steps, ...targets.flatMap(target => target.steps)]
  const checks: [isFinished: boolean, missing: Unfinished][] = [
    [
      hours !== 'weekly' || schedule.some(day => day.periods.some(isWholePeriod)),
      { text: '“自定义接待”还没有服务时间', section: '工作范围' },
    ],
    [
      exclusion_filter.rules.every(({ value }) => value === true),
      { text: '“筛选顾客”还有条件没有填写', section: '工作范围' },
    ],
    [
      !silent_followup || (messages.length > 0 && messages.every(isWholeStep)),
      { text: '“沉默追问”还有等待时间或消息内容没有填写', ...silence },
    ],
    [targets.every(isWholeTarget), { text: '“沉默追问”还有条件没有填写', ...silence }],
  ]
  return checks.flatMap(([isFinished, missing]) => (isFinished ? [] : missing))
}

/** The toasts about what was missing the last time. */
let told: readonly string[] = []

/**
 * Tells the user what is missing before the staff member can answer customers by these settings, and returns it. What he
 * has filled in since the last time is no longer named, not even beside "已保存".
 */
export function tellUnfinished(data: StaffData): Unfinished[] {
  const missing = unfinishedIn(data)
  for (const id of told) dismissToast(id)
  told = missing.map(({ text }) => toast.warning(text))
  return missing
}

/**
 * Whether the staff member may be switched on. Otherwise the user is told why not. Customers would see a placeholder in
 * the greeting, so `seekBlank` leads to it.
 */
export function mayReceive(data: StaffData, seekBlank: () => void): boolean {
  const blank = blankIn(data.opening)
  if (!blank) return tellUnfinished(data).length === 0
  toast.warning(`开场白里的${blank}还没有填写，填好后再开启接待`, { id: 'opening-blank' })
  seekBlank()
  return false
}
