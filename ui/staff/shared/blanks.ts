import type { StaffData } from '#common/staff/records.ts'
import { toast } from '#ui/kit/notices/toasts.ts'

/**
 * Finds the first placeholder of a template, such as 〔律所名称〕, that the merchant hasn't filled in. Official documents
 * write years in the same brackets: 〔2026〕 is no placeholder.
 */
export const blankIn = (text: string): string => /〔(?!\d+〕)[^〔〕]+〕/.exec(text)?.[0] ?? ''

/**
 * Whether the staff member may be switched on. Otherwise customers would see a placeholder in the greeting, and the
 * user is told so.
 */
export function mayReceive({ opening = '' }: Partial<StaffData>): boolean {
  const blank = blankIn(opening)
  if (blank) toast.warning(`开场白里的${blank}还没有填写，填好后再开启接待`, { id: 'opening-blank' })
  return !blank
}
