import { addressesIn, pageOf } from '#common/agent/addresses.ts'
import type { GrowthHostReceipt } from '#common/agent/article-request.ts'
import { keepSources } from '#common/articles/method/index.ts'
import type { StagedTask } from '../../task-records.ts'
import { addressesOf, contextOf, resultSpecOf } from './request.ts'

/** A page without its query, which models drop. */
const placeOf = (page: string) => page.replace(/\/?(\?.*)?$/, '')

/**
 * Leaves out of an answer the sources that were neither given nor found. The program opens the first one for its
 * screenshot, and later stages take them all over: a URL that is made up, if only in its query, could carry away the
 * shop's data. To refuse the answer instead would cost the user a second one.
 */
export function withKnownSources(task: StagedTask, receipt: GrowthHostReceipt): GrowthHostReceipt {
  const { status, answer, pages = [] } = receipt
  if (status !== 'succeeded' || !answer) return receipt
  const { input, context } = task
  const named = [input.referenceUrl, ...resultSpecOf(task).sourceUrls, ...addressesOf(context.article?.sourceRefs)]
  const given = addressesIn(`${input.instruction}\n${contextOf(task)}`)
  const known = new Set([...named.map(pageOf), ...given, ...pages].filter(page => page !== null))
  const places = new Set([...known].map(placeOf))
  const isKnown = (url: string) => {
    const page = pageOf(url)
    return page !== null && (known.has(page) || (places.has(placeOf(page)) && !page.includes('?')))
  }
  return { ...receipt, answer: keepSources(answer, isKnown) }
}
