import { isId, isRecord } from '#common/checks.ts'
import { toast } from '#ui/kit/notices/toasts.ts'
import { offerText } from '#ui/kit/session/left-texts.ts'
import { richTree } from '../rich-text.ts'
import { isOutdated } from './request.ts'

/** The texts are copied to the clipboard, where secrets don't belong. */
const isSecret = (name: string) => /secret|password|token/i.test(name)

function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value]
  if (!isRecord(value) && !Array.isArray(value)) return []
  return Object.entries(value).flatMap(([name, member]) => (isSecret(name) ? [] : textsIn(member)))
}

/** Ids and option values, which the user has chosen and not typed. */
const isChoice = (text: string) => isId(text.replaceAll('-', '')) || /^[a-z]+(?:[_-][a-z0-9]+)*$/.test(text)

/** Formatted text as plain lines. */
const linesOf = (text: string) =>
  /<(?:p|br|strong|em|span)\b/.test(text)
    ? (richTree(text.replace(/<br>|<\/p>(?=.)/g, '$&\n')).textContent ?? '')
    : text

/** The texts that the user has added to a form since it was opened, one below the other. */
export function writtenIn(form: unknown, before?: unknown): string {
  const known = new Set(textsIn(before))
  const written = textsIn(form).filter(text => text.trim() !== '' && !known.has(text) && !isChoice(text))
  return [...new Set(written)].map(linesOf).join('\n')
}

type Refused = { message: string; status: number }

/**
 * After a colleague has changed or deleted the same record, a form can't be saved any more. Shows a toast with a button
 * that copies what the user has typed, to add it to the newer record. False if there is nothing to copy.
 */
export function offerWritten(
  failure: unknown,
  form: unknown,
  before?: unknown,
  message = '写好的内容可以先复制',
): boolean {
  const text = isOutdated(failure) ? writtenIn(form, before) : ''
  if (text) offerText(text, message)
  return text !== ''
}

/** Reports why a form wasn't saved, with a button that copies its texts if it is outdated. */
export function toastRefusal(failure: Refused, form: unknown, before?: unknown): void {
  if (!offerWritten(failure, form, before, failure.message)) toast.error(failure.message)
}
