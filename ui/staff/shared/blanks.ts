import type { StaffData } from '#common/staff/records.ts'
import { toast } from '#ui/kit/notices/toasts.ts'

/**
 * A template's text has blanks such as 〔律所名称〕 for what only the merchant knows. Official documents write the year
 * of their number in the same brackets: 〔2026〕 is no blank.
 */
export const blankIn = (text: string): string => /〔(?!\d+〕)[^〔〕]+〕/.exec(text)?.[0] ?? ''

/** Customers would be greeted with the blank: says so, and answers whether reception may begin. */
export function mayReceive({ opening = '' }: Partial<StaffData>): boolean {
  const blank = blankIn(opening)
  if (blank) toast.warning(`开场白里的${blank}还没有填写，填好后再开启接待`, { id: 'opening-blank' })
  return !blank
}
