/*
 * Turns the input of a copy step into the method, route and body of its request. validate throws
 * on a bad input before addressOf fills ids into the route and the table supplies the body.
 */
import type { PlainRecord } from '#common/checks.ts'
import { addressOf } from '../address.ts'
import type { FrozenRequest } from '../flow.ts'
import { type CopyStep, validate } from './input.ts'

const trimmed = (value: unknown) => String(value).trim()

const bodies: Readonly<Record<CopyStep, (input: PlainRecord) => PlainRecord>> = {
  // A read sends none: the answer is held against it.
  library_source: input => input,
  discovery_search: ({ keyword, refresh, after_id }) => ({
    keyword: trimmed(keyword),
    sort: 'default',
    origin: 'desktop',
    refresh: refresh || false,
    ...(after_id ? { after_id } : {}),
  }),
  extract: ({ url }) => ({ url: trimmed(url), language: 'auto', origin: 'desktop' }),
  source_copy: input => input,
  // findSaved compares personas with whitespace collapsed, so trimming here doesn't hide a saved
  // one from it.
  persona_save: ({ description }) => ({ description: trimmed(description) }),
  copy_save: ({ text, title }) => ({ content: text, title: title || '' }),
  copy_fission: ({ variant }) => ({ variant }),
}

/** The request of a copy step, from an input without references. */
export function copyRequest(type: CopyStep, input: PlainRecord): FrozenRequest {
  // This must come first: the builders convert values without checking them.
  validate(type, input, { allowReferences: false })
  const { method, route } = addressOf(type, input)
  return { method, route, body: bodies[type](input) }
}
