/*
 * Pins down which failures end a request ('refused') and which leave it open ('unclear'), family
 * by family. The table gives the statuses on both sides of the line, then sign-in errors are shown
 * to override the status, and last come failed jobs that may still have a result. Moving a status
 * from one side to the other changes whether a request counts as over, so the rows should change
 * only together with `settling`.
 */
import { expect, test } from 'vitest'
import { isAccountChangeError, isUnclearJobOutcome, type RequestFamily, settlementOf } from './settling.ts'

// The same status can fall on different sides: 408 ends a 'generation' request but leaves a
// 'creationVideo' open, and 409 ends a 'remix' but not a 'remixText'. For 'title' the list of
// refusals is empty, as no status settles it.
test.each<[family: RequestFamily, refused: number[], open: (number | undefined)[]]>([
  ['generation', [400, 408, 422, 499], [401, 0, 500, 503, undefined]],
  ['title', [], [400, 404, 422, 503]],
  ['creationVideo', [400, 402, 403, 404, 409, 410, 422], [401, 408, 429, 500]],
  ['creationPrompt', [400, 402, 403, 404, 410, 422], [409, 429]],
  ['remix', [400, 402, 403, 404, 409, 410, 422], [408, 429]],
  ['remixText', [400, 402, 403, 410, 422], [404, 409]],
  ['voiceCreation', [400, 402, 404, 410, 422], [403, 409]],
])('a %s request ends with %j and with nothing else', (family, refused, open) => {
  const settled = (status: number | undefined) => settlementOf(family, Object.assign(new Error('x'), { status }))
  expect(refused.map(settled)).toEqual(refused.map(() => 'refused'))
  expect(open.map(settled)).toEqual(open.map(() => 'unclear'))
})

test('trouble with the sign-in never ends a request, whatever status it has', () => {
  for (const code of ['AUTH_STATE_CHANGING', 'AUTH_SESSION_EXPIRED', 'AUTH_SESSION_CHANGED']) {
    // Without the code, 409 would fall under the '4xx' rule of 'generation' and be refused, so
    // this shows that the code is looked at before the status.
    expect(settlementOf('generation', { status: 409, code })).toBe('unclear')
    expect(isAccountChangeError({ status: 409, code })).toBe(true)
  }
  expect(isAccountChangeError({ status: 401 })).toBe(true)
  // A missing error, an error without a status and a plain 403 with an unknown code aren't blamed
  // on the account.
  expect([undefined, new Error('x'), { status: 403, code: 'constructor' }].some(isAccountChangeError)).toBe(false)
  expect(settlementOf('generation', undefined)).toBe('unclear')
})

test('a job that may have made something stays open', () => {
  expect(isUnclearJobOutcome('effects', { error: 'PROVIDER_SUBMISSION_UNKNOWN' })).toBe(true)
  expect(isUnclearJobOutcome('cover', { error: 'IMAGE_DOWNLOAD_FAILED' })).toBe(true)
  // The same code counts as unclear for 'cover' and 'outfit' but not for 'effects', so the kind
  // has to be passed along with the job.
  expect(isUnclearJobOutcome('effects', { error: 'IMAGE_DOWNLOAD_FAILED' })).toBe(false)
  expect(isUnclearJobOutcome('outfit', {})).toBe(false)
})
